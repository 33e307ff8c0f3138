/*
 * Checks that one person's things are out of reach for another who knows their ids. The first
 * person gets a project, a group, a chat, a file and an artifact; the second then tries a long row
 * of calls on them. Each call has to fail with the same code, and the owner's list of sessions has
 * to be the same afterwards as before.
 */
import { expect, test } from "vitest";
import { trialBackend } from "./trial-backend.ts";

test("nobody reaches into another person's conversations, projects, groups and files", async () => {
  const { person, services } = await trialBackend({ surface: "web" });
  const ada = await person("ada");
  const bob = await person("bob");
  const project = await ada.call("projects.create", { name: "Trips" });
  const group = await ada.call("groups.create", { name: "Trips" });
  const { id } = await ada.call("sessions.create", { mode: "chat", projectId: project.id });
  const upload = { name: "a.txt", mime: "text/plain", dataBase64: "SGk=" };
  const file = await ada.call("files.upload", upload);
  // Created through the service and tied to the first person's chat, so that the artifact calls
  // have a real id to try.
  const artifact = await services.artifacts.create({
    ...{ sessionId: id, identifier: "page", type: "html", title: "Page", language: null },
    ...{ content: "<p>", messageId: null },
  });
  // Taken before the attempts: a call that wrote something to a listed session and only then
  // refused would show up as a difference at the end.
  const before = await ada.call("sessions.list", {});

  const parts = [{ type: "text" as const, text: "Hi" }];
  const inSession = { sessionId: id };
  // The short ids here and below are fillers that complete the input of the calls; the session's
  // id is the real one.
  const atMessage = { ...inSession, messageId: "m" };
  const track = { ...inSession, trackId: "t" };
  const task = { ...inSession, taskId: "t" };
  // The second person's own chat. It serves the last calls, where the session is rightly theirs
  // and only the group or the file is not.
  const own = (await bob.call("sessions.create", { mode: "chat" })).id;
  // Points at the content of the first person's file, to try whether it can be sent along in a
  // chat of one's own.
  const attached = { type: "document" as const, mime: file.mime, blob: file.blob, name: file.name };
  // All calls are started without waiting for each other. Most name a foreign id directly; the
  // last ones try to bring a foreign project, group or file into something of one's own.
  const calls = [
    bob.call("sessions.subscribe", { id }),
    bob.call("sessions.leave", { id }),
    bob.call("sessions.update", { id, title: "Mine" }),
    bob.call("sessions.move", { id, workspaceId: "w" }),
    bob.call("sessions.fork", { id }),
    bob.call("sessions.continueInCowork", { id }),
    bob.call("sessions.markSeen", { id }),
    bob.call("sessions.keep", { id }),
    bob.call("sessions.delete", { id }),
    bob.call("chat.send", { ...inSession, parts }),
    bob.call("chat.queue", { ...inSession, parts }),
    bob.call("chat.edit", { ...atMessage, parts }),
    bob.call("chat.retry", atMessage),
    bob.call("chat.continue", inSession),
    bob.call("chat.sendNow", { ...inSession, id: "i" }),
    bob.call("chat.unqueue", { ...inSession, id: "i" }),
    bob.call("chat.stop", inSession),
    bob.call("chat.secondOpinion", { ...atMessage, model: "m" }),
    bob.call("chat.react", { ...atMessage, emoji: "👍", on: true }),
    bob.call("chat.switchBranch", atMessage),
    bob.call("chat.respond", { ...inSession, interactionId: "i", answer: { behavior: "allow" } }),
    bob.call("chat.goal", { ...inSession, goal: null }),
    bob.call("chat.compact", inSession),
    bob.call("chat.contextBreakdown", inSession),
    bob.call("checkpoints.list", inSession),
    bob.call("checkpoints.rewind", { ...atMessage, files: true, conversation: true }),
    bob.call("sideChats.list", inSession),
    bob.call("tasks.output", { ...task, since: 0 }),
    bob.call("tasks.stop", task),
    bob.call("tasks.clear", inSession),
    bob.call("loops.start", { ...inSession, prompt: "Hi", intervalMs: 1 }),
    bob.call("loops.stop", { ...inSession, target: null }),
    bob.call("coop.track", { ...inSession, task: "Hi" }),
    bob.call("coop.tracks", inSession),
    bob.call("coop.trackDiff", track),
    bob.call("coop.mergeTrack", track),
    bob.call("coop.closeTrack", track),
    bob.call("artifacts.list", inSession),
    bob.call("artifacts.get", { id: artifact.id }),
    bob.call("artifacts.setState", { id: artifact.id, version: 1, state: "{}" }),
    bob.call("groups.update", { id: group.id, name: "Mine" }),
    bob.call("groups.delete", { id: group.id }),
    bob.call("projects.get", { id: project.id }),
    bob.call("projects.update", { id: project.id, name: "Mine" }),
    bob.call("projects.delete", { id: project.id }),
    bob.call("projects.addFile", { projectId: project.id, fileId: file.id }),
    bob.call("projects.removeFile", { projectId: project.id, fileId: file.id }),
    bob.call("files.get", { id: file.id }),
    bob.call("files.extractText", { id: file.id }),
    bob.call("files.upload", { ...upload, ...inSession }),
    bob.call("sessions.create", { mode: "chat", projectId: project.id }),
    bob.call("sessions.update", { id: own, groupId: group.id }),
    bob.call("chat.send", { sessionId: own, parts: [attached] }),
  ];
  // Waits for every call, where Promise.all would reject at the first refusal.
  const answers = await Promise.allSettled(calls);
  // A call that succeeds becomes false, and one that fails otherwise shows its own code. If just
  // the third went through, the list would start with not_found, not_found, false, which tells by
  // position which call it was. One code for all also means that a refusal doesn't reveal whether
  // the id exists.
  expect(answers.map((answer) => answer.status === "rejected" && answer.reason.data.code)).toEqual(
    calls.map(() => "not_found"),
  );
  expect(await ada.call("sessions.list", {})).toEqual(before);
  // This call takes no id that could be refused, so the foreign artifact must be missing from its
  // result instead.
  expect(await bob.call("artifacts.listAll", {})).toEqual({ items: [], nextCursor: null });
});
