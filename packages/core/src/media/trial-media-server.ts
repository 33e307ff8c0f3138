import {
  type MediaServer,
  type MediaService,
  startMediaServer,
} from "@velmora/testkit/media-server/media-server";
import { onTestFinished } from "vitest";

/** For tests: a scripted media service until the test ends. */
export async function trialMediaServer(service: MediaService): Promise<MediaServer> {
  const server = await startMediaServer(service);
  onTestFinished(() => server.close());
  return server;
}
