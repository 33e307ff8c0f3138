import type { HandlerFamily } from "./handler-family.ts";
import type { Services } from "./services.ts";

/** One part of the backend: what it builds, and the procedures that it answers. */
export interface Area {
  /**
   * Builds the area's services. What an area before this one built is there; the rest has to be
   * looked up later, when it is called.
   */
  build(services: Services): Partial<Services> | Promise<Partial<Services>>;
  /** Sends on what the area's services report to the clients that it concerns. */
  wire?(services: Services): void;
  readonly handlers?: readonly HandlerFamily[];
}
