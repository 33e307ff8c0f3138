import { z } from "zod";
import { ScreenLockStatus, UserSummary } from "../../accounts.ts";
import { DecisionStatus } from "../../decisions.ts";
import { DictationStatus, DictationUpdate } from "../../dictation.ts";
import { RunEvent, SessionGroup, SessionSummary } from "../../domain.ts";
import { ImageModelInfo } from "../../images.ts";
import { McpServerStatus } from "../../mcp.ts";
import { ModelInfo, ProviderStatus } from "../../models.ts";
import { UserPrefs } from "../../prefs.ts";
import { SshPrompt } from "../../ssh.ts";
import { InspectedRequest } from "../../usage.ts";
import { SettingsSnapshot, WorkspaceSummary } from "../../workspaces.ts";
import { Empty, type Events, Id } from "../contract-frame.ts";

/**
 * What the backend tells clients without being asked. Unless noted, an event goes to the connections
 * of the person whom it concerns; an event without content says that a list should be read again.
 */
export const events = {
  "memory.changed": Empty,
  /** To the connections whose sign-in has just ended. */
  "auth.signedOut": Empty,
  /** To every connection on this computer, signed in or not. */
  "lock.changed": ScreenLockStatus,
  "prefs.changed": UserPrefs,
  "account.changed": UserSummary,
  /** To the connections that subscribed to the session; `seq` rises by one with each event. */
  "session.event": z.object({ sessionId: z.string(), seq: z.int(), event: RunEvent }),
  "sessions.changed": SessionSummary,
  /** The session is gone for this person, though others may still have it. */
  "sessions.removed": Id,
  "groups.changed": z.array(SessionGroup),
  /** To everybody who is signed in, each with what they may see. */
  "settings.changed": SettingsSnapshot,
  /** To admins only. */
  "providers.changed": z.array(ProviderStatus),
  /** To everybody who is signed in, each with the models that they may use. */
  "models.changed": z.array(ModelInfo),
  /** To admins only. */
  "imageProviders.changed": z.array(ProviderStatus),
  "imageModels.changed": z.array(ImageModelInfo),
  "projects.changed": Empty,
  "workspaces.changed": z.array(WorkspaceSummary),
  "devices.changed": Empty,
  /** A phone has redeemed the pairing code; what it didn't tell is empty text. */
  "account.phonePaired": z.object({
    name: z.string(),
    model: z.string(),
    appVersion: z.string(),
  }),
  "sideChats.changed": z.object({ sessionId: z.string() }),
  /** A connection being made waits for the person; `ssh.answer` answers it. */
  "ssh.prompt": SshPrompt,
  "ssh.promptClosed": Id,
  /** To everybody who is signed in; with `installing` false the restart isn't coming after all. */
  "server.updating": z.object({ installing: z.boolean(), version: z.string().nullable() }),
  "mcp.changed": z.array(McpServerStatus),
  "extensions.changed": Empty,
  /** To admins only. */
  "developer.request": InspectedRequest,
  /** Only to the connection that shows the terminal. */
  "terminals.data": z.object({ terminalId: z.string(), data: z.string() }),
  "terminals.exit": z.object({ terminalId: z.string(), code: z.number().nullable() }),
  /** Only to the connection that dictates. */
  "dictation.update": DictationUpdate,
  "dictation.changed": DictationStatus,
  "decisions.changed": DecisionStatus,
} satisfies Events;
