import { MAX_RENDER_TEMPLATES, normalizeRenderTemplateItems, } from '#shared/steps/document/template-render-config';
import { isRecord } from '#shared/workflow/json-value';
import { nextResultKey } from '../../editing/result-keys';
import { findStep } from '../../editing/workflow-editing';
/** The tabs of a step that renders templates. The edits write into a draft. */
export const templateFormatOptions = [
    { value: 'markdown', label: 'Markdown' },
    { value: 'html', label: 'HTML' },
    { value: 'text', label: 'Plain text' },
    { value: 'json', label: 'JSON' },
    { value: 'csv', label: 'CSV' },
    { value: 'xlsx', label: 'Excel workbook' },
    { value: 'pdf', label: 'PDF source' },
    { value: 'docx', label: 'Word document source' },
    { value: 'pptx', label: 'Presentation source' },
];
const FILE_ENDINGS = {
    html: 'html',
    text: 'txt',
    json: 'json',
    csv: 'csv',
};
export const outputPathExample = (format) => `reports/output.${FILE_ENDINGS[format] ?? 'md'}`;
export const templateRenderItems = ({ inputs }) => normalizeRenderTemplateItems(inputs);
/** Answers the id of the new tab, or nothing when there is no room for one. */
export function addTemplateTab(workflow, stepId) {
    const step = findStep(workflow.steps, stepId);
    const items = step ? templateRenderItems(step) : [];
    if (!step || items.length >= MAX_RENDER_TEMPLATES)
        return undefined;
    let number = items.length + 1;
    while (items.some(({ id }) => id === `template-${number}`))
        number++;
    const id = `template-${number}`;
    const outputKey = nextResultKey(workflow, 'renderedTemplate');
    const blank = { templateId: '', template: '', format: 'markdown', outputPath: '' };
    store(step, [...items, { id, ...blank, outputKey }]);
    return id;
}
export function removeTemplateTab(step, tabId) {
    const items = templateRenderItems(step);
    const kept = items.filter(({ id }) => id !== tabId);
    if (kept.length > 0 && kept.length < items.length)
        store(step, kept);
}
export function setTemplateField(step, tabId, field, value, templates = []) {
    const items = templateRenderItems(step);
    const index = items.findIndex(({ id }) => id === tabId);
    const item = items[index];
    if (!item || item[field] === value)
        return;
    const format = field === 'templateId' && templates.find(({ id }) => id === value)?.template.format;
    const change = { [field]: value, ...(format && { format }) };
    const { templates: stored } = step.inputs;
    const tab = Array.isArray(stored) ? stored[index] : undefined;
    // Only what is typed changes, so that it is undone as one text.
    if (isRecord(tab))
        Object.assign(tab, change);
    else
        store(step, items.with(index, { ...item, ...change }));
}
/** A list of tabs takes the place of the single template that older steps describe. */
function store({ inputs }, items) {
    inputs['templates'] = items;
    for (const key of ['templateId', 'template', 'format', 'outputKey', 'outputPath']) {
        delete inputs[key];
    }
}
