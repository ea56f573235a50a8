declare module 'seek-bzip' {
  class Stream {}
  type Input = { readByte(): number; eof(): boolean };
  type Output = { writeByte(byte: number): void };
  const bzip: {
    /** What its own streams have besides the bytes one by one. */
    Stream: typeof Stream;
    decode(input: Stream & Input, output: Stream & Output, multistream: boolean): void;
  };
  export default bzip;
}
