const comma = 44;
const minus = 45;
const point = 46;
const zero = 48;
const closingBracket = 93;

/** The longest number that `writeDecimal` writes, with a comma. */
export const decimalBytes = 16;

/**
 * Writes `value`, a 32-bit whole number, divided by that power of ten, in digits; zeros at its end are left
 * out. Answers where the next byte goes.
 */
export function writeDecimal(out: Uint8Array, at: number, value: number, decimals: number): number {
  if (value < 0) {
    out[at++] = minus;
    value = -value;
  }
  while (decimals > 0 && value % 10 === 0) {
    value /= 10;
    decimals--;
  }
  let digits = decimals + 1;
  for (let limit = 10 ** digits; value >= limit; limit *= 10) digits++;
  const end = at + digits + (decimals > 0 ? 1 : 0);
  for (let place = end - 1; place >= at; place--) {
    if (decimals > 0 && place === end - 1 - decimals) {
      out[place] = point;
      continue;
    }
    out[place] = zero + (value % 10);
    value = (value / 10) | 0;
  }
  return end;
}

export type DecimalList = {
  values: Float64Array;
  count: number;
  /** Behind the closing bracket. */
  end: number;
  isWhole: boolean;
  low: number;
  high: number;
};

/**
 * Reads the numbers of a JSON list from behind its opening bracket into `values`, or into a larger array. Nothing
 * when there is more in it than plain numbers without blanks.
 */
export function readDecimals(json: Uint8Array, start: number, values: Float64Array): DecimalList | undefined {
  const list: DecimalList = { values, count: 0, end: start + 1, isWhole: true, low: 0, high: 0 };
  if (json[start] === closingBracket) return list;
  let at = start;
  let { low, high, isWhole } = list;
  for (let count = 0; ; count++) {
    let byte = json[at]!;
    const isNegative = byte === minus;
    if (isNegative) byte = json[++at]!;
    if (!isDigit(byte)) return undefined;
    let value = 0;
    for (; isDigit(byte); byte = json[++at]!) value = value * 10 + byte - zero;
    if (byte === point) {
      isWhole = false;
      let divisor = 1;
      for (byte = json[++at]!; isDigit(byte); byte = json[++at]!) {
        value = value * 10 + byte - zero;
        divisor *= 10;
      }
      // Both are exact, so their quotient is what any reader makes of the digits.
      if (value > Number.MAX_SAFE_INTEGER) return undefined;
      value /= divisor;
    }
    if (isNegative) value = -value;
    if (value < low) low = value;
    if (value > high) high = value;
    if (count === values.length) {
      const larger = new Float64Array(2 * values.length + 1024);
      larger.set(values);
      values = larger;
    }
    values[count] = value;
    if (byte !== comma && byte !== closingBracket) return undefined;
    at++;
    if (byte === closingBracket) return { values, count: count + 1, end: at, isWhole, low, high };
  }
}

const isDigit = (byte: number) => byte >= zero && byte <= 57;
