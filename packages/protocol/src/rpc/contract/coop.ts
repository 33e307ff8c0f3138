import { z } from "zod";
import { CoopSettingsPatch, CoopState, CoopTrack, ModelsChoice } from "../../coop.ts";
import { WorkspaceDiff } from "../../workspace-view.ts";
import { Empty, Ok, type Procedures } from "../contract-frame.ts";

const InSession = z.object({ sessionId: z.string() });
const InTrack = InSession.extend({ trackId: z.string() });
const OneParticipant = InSession.extend({ participantId: z.string() });
const GuestRole = z.enum(["editor", "viewer"]);

/** Several people working in one session. */
export const coopProcedures = {
  /** Null when the session isn't shared. */
  "coop.state": { input: InSession, output: CoopState.nullable() },
  "coop.start": { input: InSession, output: CoopState },
  "coop.invite": {
    input: InSession,
    output: z.object({ url: z.string(), expiresAt: z.number() }),
  },
  /** The people whom the caller may add to a session. */
  "coop.directory": {
    input: Empty,
    output: z.array(
      z.object({ userId: z.string(), name: z.string(), avatar: z.string().nullable() }),
    ),
  },
  "coop.add": {
    input: InSession.extend({ userIds: z.array(z.string()).min(1).max(3), role: GuestRole }),
    output: CoopState,
  },
  /** Lets in, or turns away, somebody who waits at the door. */
  "coop.admit": {
    input: InSession.extend({ knockId: z.string(), allow: z.boolean() }),
    output: Ok,
  },
  "coop.settings": {
    input: InSession.extend({ settings: CoopSettingsPatch }),
    output: CoopState,
  },
  "coop.participant": {
    input: OneParticipant.extend({
      role: GuestRole.optional(),
      trusted: z.boolean().optional(),
    }),
    output: CoopState,
  },
  "coop.remove": { input: OneParticipant, output: Ok },
  /** A guest chooses whose models answer them, and which. */
  "coop.models": {
    input: InSession.extend({ models: ModelsChoice, model: z.string().nullable() }),
    output: CoopState,
  },
  "coop.typing": { input: InSession, output: Ok },

  /** Starts an agent on a task of its own, on a branch beside the shared folder. */
  "coop.track": {
    input: InSession.extend({ task: z.string().min(1).max(20_000) }),
    output: CoopTrack,
  },
  "coop.tracks": { input: InSession, output: z.array(CoopTrack) },
  "coop.trackDiff": { input: InTrack, output: WorkspaceDiff },
  "coop.mergeTrack": { input: InTrack, output: CoopTrack },
  "coop.closeTrack": { input: InTrack, output: Ok },

  /** Turns the caller's model into the one that reviews the agent's edits. */
  "coop.navigate": { input: InSession.extend({ on: z.boolean() }), output: CoopState },
  /** Offers the guest's own connectors to the turns that they start. */
  "coop.lend": { input: InSession.extend({ lend: z.boolean() }), output: Ok },
  "coop.leave": { input: InSession, output: Ok },
  "coop.end": { input: InSession, output: Ok },
  "coop.join": {
    input: z.object({ invite: z.string().max(2_000), models: ModelsChoice.default("host") }),
    output: z.object({
      sessionId: z.string(),
      /** The host hasn't let the guest in yet. */
      waiting: z.boolean(),
      /** Four emoji that guest and host compare to see that nobody sits between them. */
      fingerprint: z.array(z.string()).length(4).optional(),
    }),
  },
} satisfies Procedures;
