/*
 * Plays one share from beginning to end between two trial backends, one that lends a model
 * provider and one that uses it. The model's replies are scripted and picked by the last text of a
 * request. The order matters: each step relies on the code, the provider and the session made
 * before it.
 */
import { expect, test } from "vitest";
import { noTerms, trialSharing, until } from "./trial-sharing.ts";

test("a lent provider answers with tools, also after restarts, until its sharer ends that", async () => {
  // "Note it" gets a Write call, whose result names note.txt and so picks "Noted." as the next
  // reply. "Go on" falls silent halfway, which keeps that answer open until the share is revoked.
  const { models, ada, bob, ask } = await trialSharing([
    {
      match: { last: "Note it" },
      reply: [
        { thinking: "A file.", signature: "signed" },
        { call: "Write", args: { file_path: "note.txt", content: "Bread" } },
      ],
    },
    { match: { last: "note.txt" }, reply: [{ text: "Noted." }] },
    { match: { last: "Again" }, reply: [{ text: "Still here." }] },
    { match: { last: "Go on" }, reply: [{ text: "Well" }, { fault: "silence" }] },
  ]);
  const { code } = await ada.call("shares.create", noTerms);
  const provider = await bob.call("shares.redeem", { code });
  expect(provider).toMatchObject({ type: "shared", name: "Work (from Ada)" });
  // A code can be redeemed only once.
  await expect(bob.call("shares.redeem", { code })).rejects.toMatchObject({
    message: expect.stringMatching(/^This code is no longer valid/),
    data: { code: "share_failed" },
  });
  const [model] = await bob.call("models.list", {});
  const { id } = await bob.call("sessions.create", { mode: "chat", model: model?.ref });
  expect(await ask(id, "Note it")).toMatchObject({ parts: [{ text: "Noted." }] });
  // The service gets its own thinking back, as it signed it.
  expect(JSON.stringify(models.asked.map(({ body }) => body))).toContain('"signature":"signed"');

  await ada.quit();
  // Not awaited, as the sharer is away: the answer can come only after the next line brings them
  // back.
  const patient = ask(id, "Again");
  await ada.comeBack();
  expect(await patient).toMatchObject({ parts: [{ text: "Still here." }] });
  await bob.quit();
  await bob.comeBack();
  expect(await ask(id, "Again")).toMatchObject({ parts: [{ text: "Still here." }] });

  const answer = ask(id, "Go on");
  // Revoking has to hit a running answer, so the test first waits until the model has received the
  // question.
  await until(() => expect(models.asked.at(-1)?.text).toContain("Go on"));
  const [share] = await ada.call("shares.list", {});
  await ada.call("shares.revoke", { id: share?.id ?? "" });
  const ended = "The person who shared it ended it.";
  expect(await answer).toMatchObject({
    error: { code: "provider_auth", message: `This share has ended: ${ended}` },
  });
  // After both restarts, the end of the share must be known from what was stored.
  for (const one of [ada, bob]) {
    await one.quit();
    await one.comeBack();
  }
  expect(await ada.call("shares.list", {})).toMatchObject([
    { state: "ended", endedReason: ended, online: false, recipientName: "Velmora" },
  ]);
  const received = { providerId: provider.id };
  expect(await bob.call("shares.received", received)).toMatchObject({ ended });
  await bob.call("providers.remove", { id: provider.id });
  expect(await bob.call("shares.received", received)).toBeNull();
  models.assertClean();
});
