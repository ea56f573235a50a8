declare module 'seek-bzip' {
  type Input = { readByte(): number; eof(): boolean };
  type Output = { writeByte(byte: number): void };
  const bzip: { decode(input: Input, output: Output, multistream: boolean): void };
  export default bzip;
}
