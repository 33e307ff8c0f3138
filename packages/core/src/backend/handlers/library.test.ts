/*
 * Tests uploads, projects, artifacts, usage, shared instructions and privacy through the calls
 * that people make. Every test starts a backend of its own, so accounts and files don't carry
 * over. Where a call has effects on other clients, the test listens for the event before it makes
 * the call.
 */
import { expect, test } from "vitest";
import { trialBackend } from "./trial-backend.ts";

test("a project keeps files of its own, and leaves its conversations behind", async () => {
  const { person } = await trialBackend();
  const ada = await person("ada");
  const text = { name: "a.txt", mime: "text/plain", dataBase64: btoa("Read me") };
  const file = await ada.call("files.upload", text);
  expect(await ada.call("files.extractText", file)).toEqual({ text: "Read me", truncated: false });
  // The space and the asterisk don't belong in base64, so the upload is refused instead of being
  // decoded in part.
  const broken = ada.call("files.upload", { ...text, dataBase64: "UmVhZ CBtZQ*" });
  await expect(broken).rejects.toThrow("The file arrived damaged.");
  // The bytes are the same as before; only the type differs, and that alone decides that there is
  // no text to extract.
  const { id: imageId } = await ada.call("files.upload", { ...text, mime: "image/png" });
  await expect(ada.call("files.extractText", { id: imageId })).rejects.toThrow("no text");

  const { id } = await ada.call("projects.create", { name: "Trips" });
  const session = await ada.call("sessions.create", { mode: "chat", projectId: id });
  // The conversation is archived to show that deleting the project detaches archived ones too.
  await ada.call("sessions.update", { id: session.id, archived: true });
  const added = await ada.call("projects.addFile", { projectId: id, fileId: file.id });
  // The project lists the id that addFile returned, which is not assumed to be the id of the
  // upload.
  expect(await ada.call("projects.get", { id })).toMatchObject({ files: [{ id: added.id }] });

  const changed = ada.hear("sessions.changed");
  await ada.call("projects.delete", { id });
  expect(changed).toMatchObject([{ id: session.id, projectId: null }]);
  // The uploaded file outlives the project it was added to.
  expect(await ada.call("files.get", { id: file.id })).toEqual(file);
});

test("what the person did in an artifact's page stays", async () => {
  const { person, services } = await trialBackend();
  const ada = await person("ada");
  const { id: sessionId } = await ada.call("sessions.create", { mode: "chat" });
  const { id } = await services.artifacts.create({
    ...{ sessionId, identifier: "page", type: "html", title: "Page", language: null },
    ...{ content: "<p>", messageId: null },
  });
  expect(await ada.call("artifacts.get", { id })).toMatchObject({ content: { content: "<p>" } });
  // Only version 1 exists at this point.
  await expect(ada.call("artifacts.get", { id, version: 2 })).rejects.toThrow("not found");
  await expect(ada.call("artifacts.setState", { id, version: 1, state: "{" })).rejects.toThrow(
    "The state must be JSON.",
  );
  await ada.call("artifacts.setState", { id, version: 1, state: "[1]" });
  // An initial state doesn't replace one that was saved before, so "[1]" remains.
  await ada.call("artifacts.setState", { id, version: 1, state: "[]", initial: true });
  expect(services.artifacts.state(id)?.state).toBe("[1]");
});

test("only admins see what everybody uses", async () => {
  const { person } = await trialBackend({ surface: "web" });
  const ada = await person("ada");
  const bob = await person("bob");
  const period = { days: 7, timezoneOffset: 0 };
  await expect(bob.call("usage.summary", { ...period, everyone: true })).rejects.toThrow(
    "Only admins can see everyone’s usage.",
  );
  // Ada joined first and counts as an admin here. Nothing has been used yet, so her summary is
  // empty.
  expect(await ada.call("usage.summary", { ...period, everyone: true })).toEqual([]);
  expect(await bob.call("stats.summary", { mode: "chat", timezoneOffset: 0 })).toBeDefined();
  expect(await bob.call("limits.mine", {})).toBeDefined();
  expect(await ada.call("limits.everyone", {})).toMatchObject([{ name: "ada" }, { name: "bob" }]);
});

test("instructions for everybody are kept as they were written", async () => {
  const { person } = await trialBackend();
  const ada = await person("ada");
  expect(await ada.call("instructions.get", {})).toEqual({ content: "" });
  // The umlaut, the ß and the final newline show that nothing is trimmed or changed on the way.
  await ada.call("instructions.set", { content: "Grüße\n" });
  expect(await ada.call("instructions.get", {})).toEqual({ content: "Grüße\n" });
});

test("people take their data along, and leave nothing behind", async () => {
  const { person, services } = await trialBackend({ surface: "web" });
  const ada = await person("ada");
  const bob = await person("bob");
  const { id } = await ada.call("sessions.create", { mode: "chat" });
  // This temporary conversation counts below, where two are deleted.
  await ada.call("sessions.create", { mode: "chat", temporary: true });
  await bob.call("sessions.create", { mode: "chat" });

  const { sha256, name } = await ada.call("privacy.export", {});
  expect(name).toMatch(/^velmora-export-\d{4}-\d\d-\d\d\.zip$/);
  const archive = await services.blobs.read(sha256);
  // A zip archive stores the names of its entries as plain text, so the name can be found without
  // unpacking.
  expect(archive.includes(`conversations/Untitled`)).toBe(true);
  const [adaId, bobId] = services.accounts.list().map((account) => account.id);
  // The export is a blob that only its owner may read: ada can, bob can't.
  expect(await services.blobAccess.canRead(adaId ?? "", sha256)).toBe(true);
  expect(await services.blobAccess.canRead(bobId ?? "", sha256)).toBe(false);

  const removed = ada.hear("sessions.removed");
  expect(await ada.call("privacy.deleteConversations", {})).toEqual({ deleted: 2 });
  expect(removed).toContainEqual({ id });
  // Bob's conversation is untouched by ada's deletion.
  expect(await bob.call("sessions.list", {})).toHaveLength(1);
});
