import { type DataRecord, valueNumber, valueText } from '#shared/dashboards/record-value';

const TOKEN = /\[([^[\]]+)\]|(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?|[-+*/()]/gi;

/**
 * The result of arithmetic such as `([won] - [lost]) / [total]`. Each name in brackets is the number
 * that the context holds under it, and 0 stands in for what is missing, for a division by zero and
 * for an expression that makes no sense.
 */
export function evaluateFormula(expression: string | undefined, context: DataRecord): number {
  const tokens = Array.from(valueText(expression).matchAll(TOKEN), ([token, name]) => {
    if (name !== undefined) return numberIn(context, name);
    const number = Number(token);
    return Number.isNaN(number) ? token : number;
  });
  let position = 0;
  const take = (token: string) => tokens[position] === token && ++position > 0;

  function sum(): number {
    let result = product();
    for (;;) {
      if (take('+')) result += product();
      else if (take('-')) result -= product();
      else return result;
    }
  }

  function product(): number {
    let result = factor();
    for (;;) {
      if (take('*')) result *= factor();
      else if (take('/')) result = ratio(result, factor());
      else return result;
    }
  }

  function factor(): number {
    if (take('-')) return -factor();
    if (take('+')) return factor();
    if (take('(')) {
      const result = sum();
      take(')');
      return result;
    }
    const token = tokens[position];
    if (typeof token !== 'number') return 0;
    position++;
    return token;
  }

  const result = sum();
  return position === tokens.length ? result || 0 : 0;
}

const ratio = (dividend: number, divisor: number) => (divisor === 0 ? 0 : dividend / divisor);

function numberIn(context: DataRecord, name: string): number {
  return (Object.hasOwn(context, name) && valueNumber(context[name])) || 0;
}
