/*
 * Builds the parts for working together in a session: the people, the way to the relay, the host
 * and the tracks. The host leans on the first two, so these are made before it and handed to it
 * directly.
 */
import type { CoopHost } from "../../coop/host/coop-host.ts";
import type { CoopService } from "../../coop/people/coop-service.ts";
import type { CoopTransport } from "../../relay/coop-transport.ts";
import type { Area } from "../area.ts";
import { coopHost } from "../coop/coop-host.ts";
import { coopService } from "../coop/coop-service.ts";
import { CoopTracks } from "../coop/coop-tracks.ts";
import { coopTransport } from "../coop/relay.ts";
import { coopHandlers } from "../handlers/coop.ts";
import { coopTrackHandlers } from "../handlers/coop-tracks.ts";
import type { Services } from "../services.ts";

export interface CoopServices {
  /** The way to the relay, with the lasting keys of this computer or of each account. */
  readonly coopTransport: CoopTransport;
  readonly coop: CoopService;
  readonly coopHost: CoopHost;
  readonly coopTracks: CoopTracks;
}

export const coop: Area = { handlers: [coopHandlers, coopTrackHandlers], build };

function build(services: Services): CoopServices {
  // Kept in a variable because `services` does not hold these two until this function has
  // returned; the host could not find them there yet.
  const parts = { coop: coopService(services), coopTransport: coopTransport(services) };
  return {
    ...parts,
    coopHost: coopHost(services, parts),
    coopTracks: new CoopTracks(services),
  };
}
