/** A model server each of whose pieces is the time at which it was sent, in milliseconds. */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { setTimeout as sleep } from "node:timers/promises";

const PIECES = 100;
/**
 * 100 pieces with this pause make a reply last at least about two seconds.
 */
const INTERVAL_MS = 20;

const server = createServer(async (request, response) => {
  // Whatever the path, a request that isn't a POST gets the list of models, with "timed" as its
  // only entry.
  if (request.method !== "POST") {
    response.setHeader("content-type", "application/json");
    response.end(JSON.stringify({ object: "list", data: [{ id: "timed", object: "model" }] }));
    return;
  }
  response.setHeader("content-type", "text/event-stream");
  const send = (delta: object, finish_reason: string | null = null) =>
    response.write(
      `data: ${JSON.stringify({ choices: [{ index: 0, delta, finish_reason }] })}\n\n`,
    );
  for (let piece = 0; piece < PIECES; piece++) {
    // The sum is the time since the epoch, so another process can compare it with its own clock.
    // The space keeps the numbers apart when the pieces are joined.
    send({ content: `${performance.timeOrigin + performance.now()} ` });
    await sleep(INTERVAL_MS);
  }
  send({}, "stop");
  response.end("data: [DONE]\n\n");
});
server.listen(0, "127.0.0.1", () => {
  process.send?.(`http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`);
});
