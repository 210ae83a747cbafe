/** Whether a request of this method changes nothing, whatever values it carries. */
export const isHarmlessMethod = (method: string): boolean => /^(?:GET|HEAD|OPTIONS)$/i.test(method);

/** Widgets ask again and again. Many services answer searches by POST only. */
export function assertMethodReads(method: string): void {
  if (isHarmlessMethod(method) || /^POST$/i.test(method)) return;
  throw new Error(
    `A widget only reads data, and ${method.toUpperCase()} requests change it. Choose another operation in this widget's data source.`,
  );
}
