/*
 * Runs side tasks of a shared Code session, each in a git working tree and branch of its own. A
 * track is stored as a child session whose overrides hold its record, so a track's id is the id of
 * that session. Starting one adds the tree, registers it as a workspace and sets an agent to work;
 * merging brings its branch into the host's folder, and closing removes tree, branch and
 * workspace. The stored state goes from open to merged or closed, while "working" and "done" are
 * worked out from the chat when a track is shown.
 */
import { basename, join } from "node:path";
import type { CoopTrack } from "@velmora/protocol/coop";
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import type { WorkspaceDiff } from "@velmora/protocol/workspace-view";
import type { CoopParticipant } from "../../agent/ports.ts";
import { shortTrackId, trackBranch } from "../../coop/tracks/track-name.ts";
import {
  addTrack,
  mergeTrack,
  removeTrack,
  trackDiff,
} from "../../coop/tracks/track-repository.ts";
import { cutText } from "../../cut-text.ts";
import type { SessionRow, CoopTrack as TrackRecord } from "../../sessions/session-row.ts";
import { newId } from "../../store/new-id.ts";
import type { Workspace } from "../../workspaces/workspace.ts";
import { trackErrors } from "../error-wrappers.ts";
import type { Services } from "../services.ts";

const MAX_TITLE = 80;

/**
 * The shared session with what a track needs from it: the host's user id and the opened folder
 * that tracks branch off from.
 */
interface TrackHome {
  readonly session: SessionRow;
  readonly folder: Workspace;
  readonly host: string;
}

interface TrackSession {
  readonly session: SessionRow;
  readonly track: TrackRecord;
}

/** What agents work on beside a shared session, each on a branch of its own. */
export class CoopTracks {
  readonly #services: Services;

  constructor(services: Services) {
    this.#services = services;
  }

  /**
   * Anything that fails after the tree was added has to take it away again, or a tree and branch
   * would stay that no track refers to.
   */
  async start(sessionId: string, task: string, by: CoopParticipant): Promise<CoopTrack> {
    const { coop, platform } = this.#services;
    const { folder, host } = await this.#home(sessionId);
    // This id only makes the branch and the folder name unique. The track's own id comes from the
    // session that is created later.
    const id = newId();
    const branch = trackBranch(by.name, id);
    const name = `${basename(folder.root)}-${shortTrackId(id)}`;
    const path = join(platform.dataDir, "coop-tracks", name);
    const base = await trackErrors(() => addTrack(folder, branch, path));

    const place = { participantId: by.id, branch, path, base };
    const trackId = await this.#begin(sessionId, host, titleOf(by.name, task), task, place).catch(
      async (error) => {
        // A failed cleanup is swallowed so that the caller learns the first error.
        await removeTrack(folder, branch, path).catch(() => {});
        throw error;
      },
    );
    coop.sendPresence(sessionId);
    return this.#summary(await this.#find(sessionId, trackId));
  }

  /** The oldest first. */
  async list(sessionId: string): Promise<CoopTrack[]> {
    const children = await this.#services.sessions.children(sessionId);
    return children.flatMap((session) => {
      const track = session.overrides.coopTrack;
      return track ? [this.#summary({ session, track })] : [];
    });
  }

  async diff(sessionId: string, trackId: string): Promise<WorkspaceDiff> {
    const { session, track } = await this.#find(sessionId, trackId);
    if (track.state === "closed") throw appError("not_found", CLOSED);
    // Compares the track's own folder with the commit that it started from, so later work in the
    // host's folder doesn't show up as part of the track.
    return trackErrors(async () => trackDiff(await this.#folder(session, track), track.base));
  }

  async merge(sessionId: string, trackId: string): Promise<CoopTrack> {
    const { chat, coop, prefs } = this.#services;
    const { session, track } = await this.#find(sessionId, trackId);
    if (track.state !== "open") {
      const isMerged = track.state === "merged";
      throw appError("invalid_request", isMerged ? "That track is merged already." : CLOSED);
    }
    // Merging now could take half-finished files.
    if (chat.trackWorking(sessionId, trackId)) {
      const refusal = "Its agent is still working: wait for it, or close the track.";
      throw appError("invalid_request", refusal);
    }
    const { folder, host } = await this.#home(sessionId);
    // The merge is credited to the host's git identity from the preferences; the participant is
    // named in the message.
    const { authorName: name, authorEmail: email } = prefs.get(host).git;
    const person = coop.participant(sessionId, track.participantId)?.name ?? "someone who left";
    await trackErrors(async () =>
      mergeTrack(folder, await this.#folder(session, track), {
        branch: track.branch,
        message: `${session.title}\n\nA co-op track by ${person}.`,
        author: { name, email },
      }),
    );
    // Stored only after the merge succeeded, so a failed merge leaves the track open to be tried
    // again.
    await this.#store(session, { ...track, state: "merged" });
    return this.#summary(await this.#find(sessionId, trackId));
  }

  /** Ends a track with what wasn't merged of it. */
  async close(sessionId: string, trackId: string): Promise<void> {
    const { chat, workspaces } = this.#services;
    const found = await this.#find(sessionId, trackId);
    if (found.track.state === "closed") return;
    // The agent has to stop first, as it would otherwise go on writing into a tree that is being
    // removed.
    await chat.stopTrack(sessionId, trackId);
    const { folder, host } = await this.#home(sessionId);
    const { branch, path, workspaceId } = found.track;
    // If this fails, the track isn't marked as closed and closing can be tried again.
    await trackErrors(() => removeTrack(folder, branch, path));
    await workspaces.remove(host, workspaceId).catch(() => {});
    // Read again, because stopping the agent and removing the tree took time and storing replaces
    // the session's overrides as a whole.
    const { session, track } = await this.#find(sessionId, trackId);
    await this.#store(session, { ...track, state: "closed" });
  }

  /** For a session that is being deleted: nobody could reach its tracks any more. */
  async closeAll(sessionId: string): Promise<void> {
    await this.#closeThose(sessionId, () => true);
  }

  /** For a session that is no longer shared: what isn't merged of its tracks stays for the host. */
  async closeMerged(sessionId: string): Promise<void> {
    await this.#closeThose(sessionId, ({ status }) => status === "merged");
  }

  /**
   * Works through the tracks one at a time and logs a failure, so that one stuck tree doesn't keep
   * the others. The shared session's row must still exist, since closing looks up its folder.
   */
  async #closeThose(sessionId: string, which: (track: CoopTrack) => boolean): Promise<void> {
    const { logger } = this.#services.platform;
    for (const { id } of (await this.list(sessionId)).filter(which)) {
      await this.close(sessionId, id).catch((error) =>
        logger.error(`removing the working tree of the track ${id} failed`, error),
      );
    }
  }

  /** Sets an agent to work in the new working tree. */
  async #begin(
    sessionId: string,
    host: string,
    title: string,
    task: string,
    place: Pick<TrackRecord, "participantId" | "branch" | "path" | "base">,
  ): Promise<string> {
    const { chat, workspaces } = this.#services;
    const { id: workspaceId } = await trackErrors(() => workspaces.addLocal(host, place.path));
    const track = { ...place, workspaceId, state: "open", createdAt: Date.now() };
    const { participantId } = place;
    try {
      return await chat.startTrack(sessionId, { task, title, workspaceId, participantId, track });
    } catch (error) {
      // Takes back the workspace entry only; the caller removes the tree and the branch.
      await workspaces.remove(host, workspaceId).catch(() => {});
      throw error;
    }
  }

  /**
   * Checks that a session can have tracks: it needs an owner, a folder and Code mode, and the
   * folder has to be local to this backend rather than on a connected device.
   */
  async #home(sessionId: string): Promise<TrackHome> {
    const { sessions, workspaces } = this.#services;
    const session = await sessions.getRow(sessionId);
    const { userId: host = null, workspaceId = null, mode } = session ?? {};
    if (!session || host === null || workspaceId === null || mode !== "code") {
      throw appError("unsupported", "Parallel tracks are for Code sessions with a folder.");
    }
    const folder = await trackErrors(() => workspaces.open(host, workspaceId));
    if (folder.kind !== "local" || folder.deviceId !== null) {
      const refusal = "Parallel tracks work in a folder on the host’s own computer.";
      throw appError("unsupported", refusal);
    }
    return { session, folder, host };
  }

  /**
   * The parent is compared as well, so the id of a track in another session is answered just like
   * an unknown one.
   */
  async #find(sessionId: string, trackId: string): Promise<TrackSession> {
    const session = await this.#services.sessions.getRow(trackId);
    const track = session?.overrides.coopTrack;
    if (!session || !track || session.parentSessionId !== sessionId) {
      throw appError("not_found", "That track isn’t here.");
    }
    return { session, track };
  }

  /**
   * Opens the track's own working tree, not the host's folder.
   */
  async #folder({ userId }: SessionRow, { workspaceId }: TrackRecord): Promise<Workspace> {
    if (userId === null) throw appError("not_found", "That track isn’t here.");
    return this.#services.workspaces.open(userId, workspaceId);
  }

  async #store({ id, parentSessionId, overrides }: SessionRow, coopTrack: TrackRecord) {
    const { sessions, coop } = this.#services;
    // Keeps the other overrides and replaces only the track's record; then the people in the
    // shared session are told.
    await sessions.update(id, { overrides: { ...overrides, coopTrack } });
    if (parentSessionId !== null) coop.sendPresence(parentSessionId);
  }

  #summary({ session, track }: TrackSession): CoopTrack {
    const { id, title, parentSessionId } = session;
    const { participantId, branch, state, createdAt } = track;
    const summary = { id, title, participantId, branch, createdAt };
    // A merged or closed track keeps that status whatever its agent does. An open one whose agent
    // isn't working counts as done, even if the agent stopped early.
    if (state === "merged" || state === "closed") return { ...summary, status: state };
    const isWorking =
      parentSessionId !== null && this.#services.chat.trackWorking(parentSessionId, id);
    return { ...summary, status: isWorking ? "working" : "done" };
  }
}

const CLOSED = "That track was closed.";

/**
 * Puts the task on one line, so "Plan\n  it" becomes "Plan it". A task of 100 characters is cut at
 * 79 to leave room for the ellipsis; the name in front isn't counted.
 */
function titleOf(name: string, task: string): string {
  const line = task.replace(/\s+/g, " ").trim();
  const short = line.length > MAX_TITLE ? `${cutText(line, MAX_TITLE - 1)}…` : line;
  return `${name}’s track: ${short}`;
}
