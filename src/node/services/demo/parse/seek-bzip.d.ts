declare module 'seek-bzip' {
  class Stream {}
  type Input = { readByte(): number; seek(position: number): void };
  type Output = { writeByte(byte: number): void };
  const bzip: {
    /** What its own streams have besides the bytes one by one. */
    Stream: typeof Stream;
    decodeBlock(input: Stream & Input, bit: number, output: Stream & Output): void;
  };
  export default bzip;
}
