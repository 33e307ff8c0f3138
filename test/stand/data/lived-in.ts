/*
 * Fills a running app with a past by making the calls that a person's window would make. All
 * conversations are played at the same time, but within one, each message waits until the turn
 * before it is over. Folders, projects and groups are made on first use and shared by the
 * conversations that name them. The ages are only handed back, by session id; nothing here changes
 * a date.
 */
import sharp from "sharp";
import type { Window } from "../open-window.ts";
import { chats } from "./chats.ts";
import { codeSessions } from "./code.ts";
import type { Conversation } from "./conversation.ts";
import { type FolderName, makeFolder } from "./folders.ts";
import { memoryRule, remember } from "./memories.ts";
import { sceneRules } from "./scene.ts";

/** Named after real ones, by which the backend tells how much it may ask of each. */
export const models = [
  { id: "gpt-oss-120b", context: 131_072, vision: true, thinking: ["low", "medium", "high"] },
  { id: "qwen3-8b", context: 32_768, thinking: true },
];
/**
 * Has to go on naming one of the models above. This one is marked with vision, and one chat sends
 * a picture.
 */
const MODEL = "local/gpt-oss-120b";
const conversations: readonly Conversation[] = [...chats, ...codeSessions];

/** How the scripted model plays its part in all this. */
export const modelRules = [
  memoryRule,
  ...sceneRules(conversations.flatMap(({ scenes, agents = [] }) => [...scenes, ...agents])),
];

/** Makes what a conversation names, once for all that name it. */
interface Places {
  folder(name: FolderName): Promise<string>;
  project(name: string): Promise<string>;
  group(name: string): Promise<string>;
}

/** What people did before you came. Answers how many days ago each conversation was. */
export async function liveIn(admin: Window, home: string): Promise<ReadonlyMap<string, number>> {
  const places: Places = {
    folder: once(async (name: FolderName) => {
      // Runs once for each name: a second makeFolder would find nothing new to commit, and git
      // would fail.
      const { id } = await admin.call("workspaces.addLocal", { path: makeFolder(home, name) });
      return id;
    }),
    project: once(async (name: string) => {
      const description = "Everything about bread, and the people who eat it.";
      const { id } = await admin.call("projects.create", { name, description });
      const instructions = "Weights in grams, temperatures in °C.";
      await admin.call("projects.update", { id, instructions });
      const file = await upload(
        admin,
        "prices.csv",
        "text/csv",
        Buffer.from("bread,price\nrye,4\n"),
      );
      await admin.call("projects.addFile", { projectId: id, fileId: file.id });
      return id;
    }),
    group: once(async (name: string) => (await admin.call("groups.create", { name })).id),
  };
  const ages = new Map<string, number>();
  await Promise.all([
    remember(admin),
    ...conversations.map(async (conversation) => {
      ages.set(await converse(admin, conversation, places), conversation.age ?? 0);
    }),
  ]);
  return ages;
}

async function converse(
  window: Window,
  { mode, permissionMode, scenes, now, ...about }: Conversation,
  places: Places,
): Promise<string> {
  const { title, pinned, archived, unread, folder, project, group, picture } = about;
  const { id } = await window.call("sessions.create", {
    mode,
    model: MODEL,
    permissionMode,
    ...(folder && { workspaceId: await places.folder(folder) }),
    ...(project && { projectId: await places.project(project) }),
    ...(group && { groupId: await places.group(group) }),
  });
  for (const [index, { ask }] of scenes.entries()) {
    const isLast = index === scenes.length - 1;
    // Listens before the message is sent, or a quick change of status could be missed. Only the
    // last scene may stay open; those before it have to end, or the next message would come in the
    // middle of a turn.
    const turn = turnUntil(window, id, (isLast && now) || "ended");
    const image = index === 0 && picture ? [await picturePart(window, picture)] : [];
    const parts = [...image, { type: "text", text: ask } as const];
    await window.call("chat.send", { sessionId: id, parts });
    await turn;
  }
  if (title) await window.call("sessions.update", { id, title });
  if (pinned || archived || unread) {
    await window.call("sessions.update", { id, pinned, archived, unread });
  }
  return id;
}

async function picturePart(window: Window, { name, svg }: NonNullable<Conversation["picture"]>) {
  const png = await sharp(Buffer.from(svg)).png().toBuffer();
  const { blob, mime } = await upload(window, name, "image/png", png);
  return { type: "image", blob, mime } as const;
}

const upload = (window: Window, name: string, mime: string, bytes: Buffer) =>
  window.call("files.upload", { name, mime, dataBase64: bytes.toString("base64") });

/** The person agrees to every call, except when the turn is to stay with a question. */
function turnUntil(
  window: Window,
  sessionId: string,
  wanted: "ended" | "waiting" | "running",
): Promise<void> {
  return new Promise((resolve, reject) => {
    // Set once the turn has been seen running. Until then, another status may still be that of the
    // session before its turn, and mustn't count as the end.
    let ran = false;
    const done = () => {
      stop();
      resolve();
    };
    // Subscribes only to read the open question, and leaves at once. It may be gone by then, and
    // there is nothing to answer.
    const agree = async () => {
      const { pending } = await window.call("sessions.subscribe", { id: sessionId });
      await window.call("sessions.unsubscribe", { id: sessionId });
      if (!pending) return;
      const answer = { behavior: "allow" } as const;
      await window.call("chat.respond", { sessionId, interactionId: pending.id, answer });
    };
    const stop = window.on("sessions.changed", ({ id, status }) => {
      if (id !== sessionId) return;
      // Comes first, so that a wanted question stays open instead of being agreed to.
      if (status === wanted) done();
      else if (status === "waiting") agree().catch(reject);
      else if (status === "running") ran = true;
      else if (ran) done();
    });
  });
}

function once<Key, Value>(make: (key: Key) => Promise<Value>): (key: Key) => Promise<Value> {
  // Keeps promises, not results, so a second caller shares the work while it is still going on:
  // both chats in Trips wait for one group. A failure is kept too.
  const made = new Map<Key, Promise<Value>>();
  return (key) => {
    // Nothing is awaited between the look-up and the entry, so two callers can't both find it
    // empty.
    const value = made.get(key) ?? make(key);
    made.set(key, value);
    return value;
  };
}
