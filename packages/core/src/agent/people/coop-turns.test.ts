/*
 * Checks for whom CoopTurns runs a turn, with which model and at whose cost, against a real
 * SessionRepo on an in-memory database and a scripted co-op port. turnAfter stores one user
 * message and returns an actor function that chooses the turn's actor anew on each call. Those
 * calls change state: each uses up a pending ask and records the actor that isGuestTurn, roster
 * and senders read afterwards, so the order of the steps within a test matters.
 */
import type { CoopSettings } from "@velmora/protocol/coop";
import { expect, test } from "vitest";
import { newMessage } from "../../sessions/new-message.ts";
import { SessionRepo } from "../../sessions/session-repo.ts";
import { openDatabase } from "../../store/open-database.ts";
import { requireSession } from "../chat/require-session.ts";
import { CoopTurns } from "./coop-turns.ts";
import { madeParticipant, scriptedCoop } from "./scripted-people.ts";
import { type AskedParticipant, soloActor } from "./turn-actor.ts";

const ada = madeParticipant({ id: "account:ada", role: "host", name: "Ada" });
const ben = madeParticipant({ id: "account:ben", name: "Ben" });
const own = { models: "own", model: "a/b" } as const;
const peersModel = "peer-eve/a/b";
const eve = madeParticipant({ id: "peer:eve", name: "Eve", models: "own", model: peersModel });

/** A session of Ada's, in which this message is the last. */
async function turnAfter(
  message: { readonly author?: string; readonly answerWith?: string },
  people = [ada, ben, eve],
  settings: Partial<CoopSettings> = {},
) {
  const database = openDatabase(":memory:");
  database.exec(`INSERT INTO users (id, username, role, password_hash, created_at, updated_at)
    VALUES ('ada', 'ada', 'admin', '', 0, 0)`);
  const repo = new SessionRepo(database);
  // The owner has to match Ada's participant: "ada" becomes "account:ada", which is how a message
  // without an author is found to be the host's.
  const { id } = await repo.create({ mode: "chat", userId: "ada" });
  // The session is its own root here. CoopTurns keeps this same object and looks up isShared on
  // each call, so a test can end the sharing later by replacing that method.
  const coop = { ...scriptedCoop(people, settings), rootOf: () => id };
  const parts = [{ type: "text" as const, text: "Go on" }];
  await repo.appendMessage({ ...newMessage(id, { role: "user", parts }), ...message });
  const turns = new CoopTurns({ repo, coop });
  const session = await requireSession(repo, id);
  return { turns, coop, session, actor: () => turns.turnActor(session) };
}

/**
 * What the host's own models give when nobody asked for a model by name. Rows spread it and
 * override just the fields that differ.
 */
const byHost = { payer: "ada", modelUser: "ada", ref: null, forParticipant: null, problem: null };

// Each row holds turnAfter's arguments and the fields to expect. In the last one Ben asks for
// "host:c/d" while shareModels is off: the request is dropped rather than refused, so ref stays
// null and his usual choice, the host's models, answers.
test.each<[string, Parameters<typeof turnAfter>, object]>([
  ["the host", [{}], { ...byHost, participant: ada }],
  ["the host, with a model", [{ answerWith: "host:c/d" }], { ...byHost, ref: "c/d" }],
  ["a guest with the host's models", [{ author: ben.id }], { ...byHost, forParticipant: ben.id }],
  [
    "a guest with an account's own model",
    [{ author: ben.id }, [ada, { ...ben, ...own }]],
    { ...byHost, payer: "ben", modelUser: "ben", ref: "a/b" },
  ],
  ["a guest's own computer", [{ author: eve.id }], { ...byHost, payer: null, ref: peersModel }],
  [
    "a guest who chose no model",
    [{ author: ben.id }, [ada, { ...ben, models: "own" }]],
    {
      ...{ payer: null, modelUser: null, ref: null, forParticipant: null },
      problem: "Ben answers with their own models but hasn’t chosen one yet.",
    },
  ],
  [
    "a guest whose models the host hasn't agreed to",
    [{ author: eve.id }, [ada, eve], { allowGuestModels: false }],
    {
      problem:
        "Eve answers with their own models, but the host hasn’t agreed to send this session to guests’ own models.",
    },
  ],
  [
    "a guest who asks for a model that is no longer shared",
    [{ author: ben.id, answerWith: "host:c/d" }, [ada, ben], { shareModels: false }],
    { ...byHost, forParticipant: ben.id },
  ],
])("a message of %s is answered", async (_who, given, expected) => {
  const { actor } = await turnAfter(...given);
  expect(await actor()).toMatchObject({ shared: true, ...expected });
});

test("nobody else takes the turn of somebody who has left or may only watch", async () => {
  const left = { author: "account:eva" };
  const viewer = { ...ben, role: "viewer" } as const;
  const { actor, turns, session, coop } = await turnAfter(left);
  // Eva isn't among the people, so the lookup finds no participant, and as she isn't the host
  // either, the turn gets no actor.
  expect(await actor()).toBeNull();
  expect(await (await turnAfter({ author: ben.id }, [ada, viewer])).actor()).toBeNull();
  const tracked = { ...session, overrides: { coopActor: "account:eva" } };
  expect(await turns.turnActor(tracked)).toBeNull();

  // The host's own tries stay theirs, also when nobody shares the session any more.
  turns.ask(session.id, ada);
  expect(await actor()).toMatchObject({ participant: ada });
  coop.isShared = () => false;
  // The ask was used up by the call before, so the opener is again the absent author of the
  // message.
  expect(await actor()).toBeNull();
  // Asking with undefined is stored as null, which stands for the owner, and so differs from not
  // having asked at all.
  turns.ask(session.id, undefined);
  expect(await actor()).toEqual(soloActor("ada"));
  turns.ask(session.id, ada);
  // Drops the pending ask, so the next choice goes back to the message's author and finds nobody.
  turns.turnStarting(session.id);
  expect(await actor()).toBeNull();
});

test("who asks for another try gets their usual model, once", async () => {
  const { turns, session, actor } = await turnAfter({ author: ben.id, answerWith: "host:c/d" });
  const asked: AskedParticipant = ada;
  turns.ask(session.id, asked);
  expect(await actor()).toMatchObject({ ...byHost, participant: ada });
  // Reads the actor recorded by the call just above, so this check has to stay between the two
  // choices.
  expect(turns.isGuestTurn(session)).toBe(false);
  // With the ask gone, Ben's message opens the turn again, and the model he named comes with it.
  expect(await actor()).toMatchObject({ ref: "c/d", forParticipant: ben.id });
  expect(turns.isGuestTurn(session)).toBe(true);
});

test("nobody else acts in a session that isn't shared", async () => {
  const { turns, session, coop, actor } = await turnAfter({});
  coop.isShared = () => false;
  // Has to come before the two checks below: with no turn recorded, both would be undefined even
  // in a shared session.
  expect(await actor()).toEqual(soloActor("ada"));
  expect(turns.roster(session.id)).toBeUndefined();
  expect(turns.senders(session.id)).toBeUndefined();
});

test("models are told who takes part, and who wrote what", async () => {
  const viewer = { ...eve, role: "viewer", name: "<sender/>" } as const;
  const { turns, session, actor } = await turnAfter({}, [ada, ben, viewer]);
  // Records a shared actor, without which roster and senders answer undefined.
  await actor();
  // The name shaped like a tag is escaped in the text for the model, but stays as it is in the
  // roster string.
  expect(turns.roster(session.id)).toEqual({
    roster: "account:ada|Ada|host,account:ben|Ben|editor,peer:eve|<sender/>|viewer",
    people: "Ada (host), Ben, ‹sender/> (watching)",
    host: "Ada",
  });
  expect(turns.senders(session.id)?.get("")).toEqual({ name: "Ada", host: true });
});
