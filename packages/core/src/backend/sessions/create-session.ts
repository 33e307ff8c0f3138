/*
 * Creates a session for the caller out of a checked request and returns its summary. The request
 * passes through the checks first, then its folder, group and overrides are settled, and then the
 * row is stored. A scratch folder is added to the person's workspaces before the session exists.
 * Events go out last, and a temporary chat sends none from here.
 */
import type { SessionSummary } from "@velmora/protocol/domain";
import { sessionEffort } from "@velmora/protocol/effort";
import type { AppContract } from "@velmora/protocol/rpc/contract";
import { appError, type HandlerInput } from "@velmora/protocol/rpc/jsonrpc";
import type { SessionOverrides } from "../../sessions/session-row.ts";
import { callerDevice } from "../clients/caller-device.ts";
import { sendWorkspaces } from "../clients/send-workspaces.ts";
import { workspaceErrors } from "../error-wrappers.ts";
import { me, projectOrThrow, refuseHiddenModel } from "../handler-checks.ts";
import type { CallContext } from "../handler-family.ts";
import type { Services } from "../services.ts";

type Wanted = HandlerInput<AppContract, "sessions.create">;

export async function createSession(
  services: Services,
  wanted: Wanted,
  context: CallContext,
): Promise<SessionSummary> {
  const { sessions, groups, prefs, broadcasts, memory } = services;
  const { id: userId } = me(context);
  // Must come before the folder is settled: folderFor can add a scratch folder, and a request
  // refused after that would leave it behind with no session using it.
  await check(services, wanted, context);
  // A chat becomes a task by itself as soon as it needs tools.
  const mode = wanted.mode === "work" ? "chat" : wanted.mode;
  const { groupId, projectId } = wanted;
  const session = await sessions.create({
    mode,
    userId,
    projectId: projectId ?? null,
    model: wanted.model ?? null,
    effort: sessionEffort(wanted.effort ?? null, mode),
    workspaceId: await folderFor(services, wanted, context),
    permissionMode: wanted.permissionMode ?? null,
    // A group that another window has just deleted is no reason to refuse the conversation.
    groupId: groupId && (await groups.get(userId, groupId)) ? groupId : null,
    overrides: overridesOf(services, wanted, context),
    temporary: wanted.temporary ? prefs.get(userId).privacy.temporaryChats : null,
  });
  // A temporary chat stops here: the person's other clients aren't told of it, and memory doesn't
  // hear that a session started.
  if (wanted.temporary) return session;
  broadcasts.sessionChanged(userId, session);
  memory.sessionStarted(userId);
  if (projectId !== undefined) broadcasts.emitToUser(userId, "projects.changed", {});
  return session;
}

async function check(services: Services, wanted: Wanted, context: CallContext): Promise<void> {
  const { mode, model, projectId, groupId, workspaceId, scratch, temporary } = wanted;
  const { id: userId } = me(context);
  if (projectId !== undefined) await projectOrThrow(services, projectId, context);
  if (model !== undefined) await refuseHiddenModel(services, model, userId);
  if (temporary && (mode !== "chat" || groupId !== undefined)) {
    throw appError("unsupported", "Only a chat can be temporary, and it isn’t filed in a group.");
  }
  // The rest concerns a named folder only; a request with just scratch, or with neither, has
  // nothing more to check.
  if (workspaceId === undefined) return;
  const folders = await services.workspaces.list(userId);
  // A folder that belongs to somebody else gets the same answer as one that doesn't exist.
  if (!folders.some(({ id }) => id === workspaceId)) {
    throw appError("not_found", "Workspace not found.");
  }
  if (scratch) {
    throw appError(
      "unsupported",
      "A session without a folder gets a scratch folder, not one with a folder.",
    );
  }
}

async function folderFor(
  services: Services,
  { workspaceId, scratch }: Wanted,
  context: CallContext,
): Promise<string | null> {
  // With scratch set, check has already made sure that no workspaceId came along, so none is
  // dropped below.
  if (!scratch) return workspaceId ?? null;
  const { workspaces } = services;
  const { id: userId } = me(context);
  const { sshHost } = scratch;
  const deviceId = callerDevice(services, context, sshHost === undefined ? "scratch" : "ssh");
  const folder = await workspaceErrors(() => workspaces.addScratch(userId, { sshHost, deviceId }));
  await sendWorkspaces(services, userId);
  return folder.id;
}

/**
 * False flags and empty lists are stored as undefined, so research: false leaves no override.
 * Thinking differs: an explicit false is kept even if the person's preference is true, and only a
 * missing value takes the preference. The sign-in noted as originClient is what SessionAccess
 * later compares to tell the creating client from the person's others.
 */
function overridesOf(
  { prefs }: Services,
  { connectorsOff, research, imageModel, thinking, remoteControl }: Wanted,
  context: CallContext,
): SessionOverrides {
  const { thinking: usuallyThinks, code } = prefs.get(me(context).id);
  return {
    connectorsOff: connectorsOff?.length ? connectorsOff : undefined,
    research: research || undefined,
    imageModel,
    thinking: thinking ?? usuallyThinks,
    remoteControl: remoteControl ?? true,
    originClient: context.connection.auth?.sessionId,
    explainChanges: code.explainChanges || undefined,
  };
}
