/*
 * Turns the input schema of a tool into a line of help and a JSON text of example arguments. Both
 * start from inputsOf, where a schema, property or required list of the wrong shape counts as
 * empty.
 */
import { isRecord, plainText } from '#shared/workflow/json-value';
function inputsOf(tool) {
    const { properties, required } = isRecord(tool?.inputSchema) ? tool.inputSchema : {};
    const needed = Array.isArray(required) ? required : [];
    return Object.entries(isRecord(properties) ? properties : {}).map(([name, given]) => {
        const schema = isRecord(given) ? given : {};
        const type = plainText(schema['type']) || 'value';
        return { name, type, required: needed.includes(name), schema };
    });
}
/** "Tool inputs — query: string (required), limit: integer. ", or nothing. */
export function toolInputsHelp(tool) {
    const listed = inputsOf(tool).map(({ name, type, required }) => `${name}: ${type}${required ? ' (required)' : ''}`);
    return listed.length > 0 ? `Tool inputs — ${listed.join(', ')}. ` : '';
}
const EXAMPLES = {
    number: 0,
    integer: 0,
    boolean: false,
    array: [],
    object: {},
};
/** Arguments to start from: the tool takes none without those that it requires. */
export function exampleArguments(tool) {
    const needed = inputsOf(tool).filter(({ required }) => required);
    // The schema's default wins, then a value by type, then an empty text: a required integer
    // without a default gives 0, while a string, which EXAMPLES does not list, gives the empty
    // text.
    const example = needed.map(({ name, type, schema }) => [
        name,
        schema['default'] ?? EXAMPLES[type] ?? '',
    ]);
    return JSON.stringify(Object.fromEntries(example), null, 2);
}
