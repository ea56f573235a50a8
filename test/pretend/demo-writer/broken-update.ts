import { messageTypes } from '../../../native/tolvanex-demo-entities/recording/recording-reader.ts';
import { BitWriter } from './bit-writer.ts';
import { message } from './protobuf.ts';
import type { RecordingWriter } from './recording-writer.ts';

const nobody = 4000;

/** Damages the tick: it changes an entity that was never there. */
export function breakTick(writer: RecordingWriter) {
  const bits = new BitWriter();
  bits.bitVarint(nobody);
  bits.bits(2, 0);
  writer.message(messageTypes.packetEntities, message([2, 1], [3, true], [7, bits.take()]));
}
