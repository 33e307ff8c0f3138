/** A process or worker that sends every array of bytes back doubled, on the port it came from. */
import { parentPort } from "node:worker_threads";
import { channelOver, type Port } from "@velmora/protocol/channel";
import { processLine, workerLine } from "@velmora/protocol/channel-lines";

const serve = (port: Port) => {
  port.onMessage((bytes, opened) => {
    if (opened) serve(opened);
    if (bytes instanceof Uint8Array) port.post(bytes.map((byte) => byte * 2));
  });
};

serve(channelOver(parentPort ? workerLine(parentPort) : processLine(process)));
