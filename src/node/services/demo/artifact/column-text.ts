const [comma, closingBracket] = [44, 93];

/** What numbers are written with. */
const mayStand = new Uint8Array(256);
for (const letter of '0123456789.,-+eE') mayStand[letter.charCodeAt(0)] = 1;

/** A column of numbers as its JSON text, without brackets: what is only passed on needn't be read. */
export class ColumnText {
  readonly json: Buffer;
  readonly length: number;

  constructor(json: Buffer, length: number) {
    this.json = json;
    this.length = length;
  }

  /** The list behind its opening bracket; nothing when there is more in it than plain numbers without blanks. */
  static read(json: Buffer, start: number): ColumnText | undefined {
    let commas = 0;
    let at = start;
    for (let byte = json[at]!; mayStand[byte] === 1; byte = json[++at]!) if (byte === comma) commas++;
    if (json[at] !== closingBracket) return undefined;
    return new ColumnText(json.subarray(start, at), at === start ? 0 : commas + 1);
  }

  subarray(start: number, end: number): ColumnText {
    if (end <= start) return new ColumnText(this.json.subarray(0, 0), 0);
    const from = this.startOf(start);
    const to = end === this.length ? this.json.length : this.startOf(end) - 1;
    return new ColumnText(this.json.subarray(from, to), end - start);
  }

  private startOf(row: number): number {
    let at = 0;
    for (let passed = 0; passed < row; passed++) at = this.json.indexOf(comma, at) + 1;
    return at;
  }
}
