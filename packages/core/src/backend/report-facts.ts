/** What the backend knows for a problem report, before anything private is taken out. */
import { homedir, hostname, userInfo } from "node:os";
import { parseModelRef } from "@velmora/protocol/models";
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import type { ChatFacts } from "../reports/chat/chat-excerpt.ts";
import type { ChildFacts } from "../reports/chat/sub-agents.ts";
import type { DiagnosticsFacts } from "../reports/diagnostics.ts";
import type { PrivateWords } from "../reports/redaction/scrub-secrets.ts";
import { sessionUsage } from "../usage/session-usage.ts";
import { me } from "./handler-checks.ts";
import type { CallContext } from "./handler-family.ts";
import type { Services } from "./services.ts";

/**
 * Gathers the facts about the backend as the calling user sees it. The models are awaited up
 * front, while the counts and the data size are functions that query the database only when
 * called.
 */
export async function reportedBackend(
  services: Services,
  context: CallContext,
): Promise<DiagnosticsFacts> {
  const { platform, settings, prefs, providers, connectors, database, fetch } = services;
  const { id: userId } = me(context);
  // A failing model list leaves the report without models instead of preventing it.
  const models = await providers.listModels(userId).catch(() => []);
  // The query has to name its column `value`; without a row the count is 0.
  const count = (sql: string) => database.get<{ value: number }>(sql)?.value ?? 0;
  return {
    kind: platform.surface === "web" ? "server" : "desktop",
    dataDir: platform.dataDir,
    settings: settings.effective,
    prefs: unlessUnreadable(() => prefs.get(userId)) ?? null,
    providerStatus: providers.statusList(),
    models: (providerId) =>
      models
        .filter((model) => model.providerId === providerId && !model.hidden)
        .map(({ modelId }) => modelId),
    connectors: connectors.status(),
    counts: () => ({
      users: count("SELECT count(*) AS value FROM users"),
      sessions: count("SELECT count(*) AS value FROM sessions"),
      messages: count("SELECT count(*) AS value FROM messages"),
      workspaces: count("SELECT count(*) AS value FROM workspaces"),
    }),
    // The size of the database by its pages: 1,000 pages of 4,096 bytes give 4,096,000.
    dataBytes: () =>
      count("SELECT page_size * page_count AS value FROM pragma_page_size, pragma_page_count"),
    fetch,
    words: privateWords(),
  };
}

/** Everyone who may watch a conversation may report it. */
export async function reportedChat(
  services: Services,
  id: string,
  context: CallContext,
): Promise<ChatFacts> {
  const { sessionAccess, sessions, settings, workspaces, database } = services;
  // Comes before anything else is read, so the access check decides first.
  const { summary } = await sessionAccess.sessionFor(id, context, "sessions.subscribe");
  const row = await sessions.getRow(id);
  // These are the workspaces of the conversation's owner, who need not be the caller. Without an
  // owner or a workspace the report names no folder.
  const owned = row?.userId && row.workspaceId ? await workspaces.list(row.userId) : [];
  const folder = owned.find((workspace) => workspace.id === row?.workspaceId);
  // Without a model the empty reference stands in. An id that matches no provider leaves
  // `provider` undefined.
  const providerId = parseModelRef(summary.model ?? "")?.providerId;
  return {
    session: { ...summary, coop: summary.coop !== undefined },
    provider: settings.effective.providers.find((one) => one.id === providerId)?.type,
    workspace: folder && reportedFolder(folder),
    todos: row?.todos ?? [],
    usage: unlessUnreadable(() => sessionUsage(database, id)),
    messages: (await sessions.branch(id)).messages,
    child: (childId) => childOf(services, id, childId),
    words: privateWords(),
  };
}

function reportedFolder({ root, name, kind, scratch }: WorkspaceSummary) {
  // Keeps only the last part of the path: "/home/ada/proj/" gives "proj". A root such as "/" has
  // no such part, and the workspace's name is used.
  const last = root.split(/[/\\]/).findLast((part) => part !== "");
  return { name: last ?? name, kind: scratch ? "scratch" : kind };
}

async function childOf(
  { sessions }: Services,
  parentId: string,
  id: string,
): Promise<ChildFacts | undefined> {
  const child = await sessions.getRow(id);
  // Only direct children of the reported conversation are given out. The check comes before their
  // messages are read, so another id yields nothing.
  if (child?.parentSessionId !== parentId) return undefined;
  const { title, mode, status } = child;
  return { title, mode, status, messages: (await sessions.branch(id)).messages };
}

/** What would tell whose computer a report comes from. */
function privateWords(): PrivateWords {
  // A host name such as "desk.local" puts both "desk.local" and "desk" among the words.
  const computer = unlessUnreadable(hostname);
  // Also without the network's part, which is often left out.
  const names = [unlessUnreadable(() => userInfo().username), computer, computer?.split(".")[0]];
  return {
    home: unlessUnreadable(homedir) ?? "",
    words: names.filter((name) => name !== undefined),
  };
}

/**
 * Catches only what `read` throws at once; a promise that rejects later would get past it.
 */
function unlessUnreadable<Value>(read: () => Value): Value | undefined {
  try {
    return read();
  } catch {
    return undefined;
  }
}
