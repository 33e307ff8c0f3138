/*
 * Measures how fast the share server sends a stored file of 500 MB, against a bare HTTP server
 * that pipes the same blob into its answer. The file is stored once per measurement, and its hash
 * then names it for both servers. loadingSpeed downloads it from either port in turn, and the best
 * speed of each counts.
 */
import { once } from "node:events";
import { createServer, get } from "node:http";
import type { AddressInfo } from "node:net";
import { blobSource } from "@velmora/core/backend/blob-reads";
import { trialServices } from "@velmora/core/backend/trial-services";
import { startShareServer } from "@velmora/core/network/share-server";
import type { Figure } from "./figure.ts";

const MEGABYTES = 500;

/** Loads the file and forgets it; gives megabytes per second. */
async function loadingSpeed(port: number, path: string): Promise<number> {
  const start = performance.now();
  const request = get({ port, path, headers: { Authorization: "Bearer token" } });
  const [response] = await once(request, "response");
  let bytes = 0;
  for await (const chunk of response) bytes += chunk.length;
  // A cut-off answer or an error page would look fast, so a wrong number of bytes throws.
  if (bytes !== MEGABYTES * 1e6) throw new Error(`${bytes} bytes came`);
  // The clock started before the request, so the wait for the headers counts too. 500 MB in 250 ms
  // give 2,000 MB/s.
  return (MEGABYTES * 1000) / (performance.now() - start);
}

export const figures: readonly Figure[] = [
  {
    name: "share sends a stored file",
    unit: "MB/s (ratio to a file piped into an answer)",
    aim: 0.5,
    better: "higher",
    measure: async () => {
      const { services, end } = await trialServices();
      // The list repeats this one buffer 500 times, so the source of the file takes a megabyte of
      // memory and not 500.
      const megabyte = Buffer.alloc(1e6, "x");
      const { sha256 } = await services.blobs.putStream(
        Array.from({ length: MEGABYTES }, () => megabyte),
        "video/mp4",
      );
      const bare = createServer((_, response) => services.blobs.stream(sha256).pipe(response));
      await once(bare.listen(), "listening");
      const share = await startShareServer(
        {
          connect: () => () => {},
          authenticate: () => ({ user: { id: "ada" }, sessionId: "" }),
          login: () => Promise.reject(new Error("Nobody signs in here.")),
          logout: () => {},
          blobSource: (userId, wanted) => blobSource(services, userId, wanted),
        },
        { port: 0, uiDir: null, name: "", logger: services.platform.logger },
      );

      // The best of several runs counts: other work on the computer only ever takes time.
      let value = 0;
      let bareSpeed = 0;
      for (let run = 0; run < 5; run++) {
        value = Math.max(value, await loadingSpeed(share.port, `/api/blobs/${sha256}`));
        const { port } = bare.address() as AddressInfo;
        bareSpeed = Math.max(bareSpeed, await loadingSpeed(port, "/"));
      }
      // Both servers are told to close before the services from which they read end.
      await share.close();
      bare.close();
      await end();
      return { value, ratio: value / bareSpeed };
    },
  },
];
