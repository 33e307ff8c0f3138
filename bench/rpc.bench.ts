/*
 * Measures how fast the RPC client works over a socket, in calls and in received events per
 * second. Each figure starts a server and connects a client to it; the figure for calls also times
 * a bare echo over a second connection, which gives its ratio. bestOf takes the timed functions
 * and gives back one rate for each, in the same order.
 */
import { createRpcClient } from "@velmora/protocol/rpc/rpc-client";
import { socketTransport } from "@velmora/protocol/rpc/socket-transport";
import { numberContract } from "@velmora/testkit/number-contract";
import { bestOf, connect, echoTask, perRound, perSecond, startServer } from "./call-rate.ts";
import type { Figure } from "./figure.ts";

export const figures: readonly Figure[] = [
  {
    name: "rpc calls",
    unit: "per s",
    aim: 0.5,
    better: "higher",
    measure: async () => {
      const address = await startServer();
      const client = createRpcClient(numberContract, socketTransport(await connect(address)));
      const echo = echoTask(await connect(`${address}/echo`));
      const [calls = 0, echoes = 0] = await bestOf([
        () => perSecond(() => client.call("numbers.double", { value: 21 })),
        () => perSecond(echo),
      ]);
      return { value: calls, ratio: calls / echoes };
    },
  },
  {
    name: "rpc events to one subscriber",
    unit: "per s",
    better: "higher",
    measure: async () => {
      const address = await startServer();
      const client = createRpcClient(numberContract, socketTransport(await connect(address)));
      let received = 0;
      client.on("numbers.counted", () => received++);
      const [events = 0] = await bestOf([
        async () => {
          // The listener outlives a round, so the count has to start from zero again.
          received = 0;
          const started = performance.now();
          await client.call("numbers.count", { value: perRound });
          // Counts the events that came before the call was answered: 10,000 in 500 ms give 20,000
          // per second.
          return (received * 1000) / (performance.now() - started);
        },
      ]);
      return { value: events };
    },
  },
];
