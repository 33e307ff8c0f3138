/** Every procedure that the backend serves and every event that it sends. */
import { accountsProcedures } from "./contract/accounts.ts";
import { events } from "./contract/events.ts";
import { libraryProcedures } from "./contract/library.ts";
import { providersProcedures } from "./contract/providers.ts";
import { sessionsProcedures } from "./contract/sessions.ts";
import { sharingProcedures } from "./contract/sharing.ts";
import { workspacesProcedures } from "./contract/workspaces.ts";
import type { Contract } from "./contract-frame.ts";

/**
 * A later group would overwrite an equal name from an earlier one without an error, so names must
 * be unique across groups. `satisfies` checks the shape but keeps the exact names and schemas.
 */
export const contract = {
  procedures: {
    ...accountsProcedures,
    ...providersProcedures,
    ...sessionsProcedures,
    ...workspacesProcedures,
    ...libraryProcedures,
    ...sharingProcedures,
  },
  events,
} satisfies Contract;

/**
 * Carries the literal procedure and event names with their schemas' types.
 */
export type AppContract = typeof contract;
