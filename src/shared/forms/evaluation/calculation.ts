import { ageAt } from '#shared/forms/evaluation/dates';
import type { FieldsById, FormValues } from '#shared/forms/form-values';
import { fieldValueById, isEmptyValue, valueText } from '#shared/forms/form-values';
import type { FormCalculation } from '#shared/forms/layout';
import { clampInteger, numberOf, roundedTo } from '#shared/forms/numbers';

type Operation = (numbers: readonly number[]) => number;

const sum: Operation = (numbers) => numbers.reduce((total, number) => total + number, 0);

/** Those that need a number to begin with give 0 without one. */
const OPERATIONS: Readonly<Record<string, Operation>> = {
  sum,
  product: (numbers) => numbers.reduce((total, number) => total * number),
  difference: (numbers) => numbers.reduce((total, number) => total - number),
  // Nothing is divided by 0, not even to infinity.
  divide: (numbers) => numbers.reduce((total, number) => total / (number || Number.NaN)),
  average: (numbers) => sum(numbers) / numbers.length,
};

/** Writes the result of a calculation into its field. What cannot be calculated is null. */
export function applyCalculation(
  calculation: FormCalculation,
  values: FormValues,
  fields: FieldsById,
): void {
  const target = fields.get(calculation.targetFieldId);
  if (!target) return;
  const sources = (calculation.sourceFieldIds ?? []).map((id) =>
    fieldValueById(fields, values, id),
  );
  values[target.key] = resultOf(calculation, sources);
}

function resultOf(
  { operation, separator = ' ', precision }: FormCalculation,
  sources: readonly unknown[],
): unknown {
  if (operation === 'concat') {
    return sources
      .filter((source) => !isEmptyValue(source))
      .map(valueText)
      .join(separator);
  }
  if (operation === 'age') return ageAt(sources[0]);
  if (!Object.hasOwn(OPERATIONS, operation)) return null;
  // What was filled in and is no number must not pass for nothing.
  if (sources.some((source) => !isEmptyValue(source) && !Number.isFinite(numberOf(source)))) {
    return null;
  }
  const numbers = sources.map(numberOf).filter(Number.isFinite);
  const result = numbers.length === 0 ? 0 : OPERATIONS[operation]?.(numbers);
  if (result === undefined || !Number.isFinite(result)) return null;
  return precision == null
    ? withoutNoise(result)
    : roundedTo(result, clampInteger(precision, 0, 10));
}

/** 0.1 and 0.2 make 0.3, and no 0.30000000000000004. */
const withoutNoise = (number: number): number =>
  Number.isInteger(number) ? number : Number(number.toPrecision(15));

/** Each calculation behind those that it reads from. In a circle, the list decides. */
export function inDependencyOrder(calculations: readonly FormCalculation[]): FormCalculation[] {
  const writers = Map.groupBy(calculations, ({ targetFieldId }) => targetFieldId);
  const seen = new Set<FormCalculation>();
  const ordered: FormCalculation[] = [];
  const add = (calculation: FormCalculation): void => {
    if (seen.has(calculation)) return;
    seen.add(calculation);
    for (const id of calculation.sourceFieldIds ?? []) writers.get(id)?.forEach(add);
    ordered.push(calculation);
  };
  calculations.forEach(add);
  return ordered;
}
