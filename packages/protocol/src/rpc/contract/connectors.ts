/*
 * Pairs method names with the zod schemas of their input and answer. The system's servers are
 * addressed by name and a person's own connectors by id, but both groups share the answer shapes
 * for status, sign-in and logs, so a change to one of those reaches both. `satisfies` checks the
 * entries against `Procedures` and still keeps their exact keys and schemas for type inference.
 * The library's procedures spread this object into their own, where a later entry with the same
 * key would replace the one from here.
 */
import { z } from "zod";
import {
  McpImportEntry,
  McpServerName,
  McpServerStatus,
  PersonalConnector,
  PersonalConnectorInput,
  PersonalConnectorView,
} from "../../mcp.ts";
import { InspectedRequest } from "../../usage.ts";
import { Empty, Id, Ok, type Procedures } from "../contract-frame.ts";

const OneServer = z.object({ name: McpServerName });
const LogLines = z.object({ lines: z.array(z.string()) });
/** The page on which the person signs in. */
const SignInPage = z.object({ url: z.string() });

/** The system's connectors (`mcp`), a person's own (`connectors`), and the admins' developer tools. */
export const connectorsProcedures = {
  "mcp.status": { input: Empty, output: z.array(McpServerStatus) },
  "mcp.test": { input: OneServer, output: McpServerStatus },
  /** Connectors found in Claude Code's settings; nothing is written. */
  "mcp.import": { input: Empty, output: z.array(McpImportEntry) },
  "mcp.logs": { input: OneServer, output: LogLines },
  "mcp.signIn": { input: OneServer, output: SignInPage },
  "mcp.cancelSignIn": { input: OneServer, output: Ok },
  "mcp.signOut": { input: OneServer, output: Ok },

  "connectors.list": { input: Empty, output: z.array(PersonalConnectorView) },
  "connectors.save": { input: PersonalConnectorInput, output: PersonalConnector },
  "connectors.remove": { input: Id, output: Ok },
  "connectors.test": { input: Id, output: McpServerStatus },
  "connectors.signIn": { input: Id, output: SignInPage },
  "connectors.logs": { input: Id, output: LogLines },
  "connectors.import": { input: Empty, output: z.array(McpImportEntry) },

  "developer.requests": { input: Empty, output: z.array(InspectedRequest) },
  "developer.clearRequests": { input: Empty, output: Ok },
  "developer.reload": { input: Empty, output: Ok },
} satisfies Procedures;
