/*
 * Checks the text forms that shared sessions pass around: invite links, participant ids, model
 * references and names of lent tools. Most tests build or write out such a text, parse it, and
 * then try near misses that must give null. The last one compares the full settings schema with
 * the one for changes.
 */
import { describe, expect, test } from "vitest";
import {
  accountParticipant,
  b64url,
  CoopSettings,
  CoopSettingsPatch,
  inviteFragment,
  lentToolName,
  lentToolOf,
  makeInviteUrl,
  ParticipantId,
  parseAnswerWith,
  parseInviteFragment,
  parsePeerModelRef,
  participantUserId,
  peerParticipant,
} from "./coop.ts";

const roomId = "Room_id-0123456789abcd";
const secret = "s".repeat(43);

describe("invite links", () => {
  test.each([{ on: "server" } as const, {}])("carry the description of a session %j", (place) => {
    // Both texts exceed what a reader keeps: 6 UTF-16 units × 20 = 120 against 80, and 7 × 40 =
    // 280 against 200. `makeInviteUrl` writes them whole; the cut happens in parsing.
    const meta = {
      hostName: "Zoë 🎉".repeat(20),
      title: "Grüße?>".repeat(40),
      mode: "code",
    } as const;
    const url = makeInviteUrl(roomId, secret, { ...meta, ...place });
    expect(url).toMatch(/\/join#v1\.[\w-]{22}\.[\w-]{43}\.[\w-]+$/);
    const expected = {
      roomId,
      secret,
      meta: {
        hostName: meta.hostName.slice(0, 80),
        title: meta.title.slice(0, 200),
        mode: "code",
        ...place,
      },
    };
    expect(parseInviteFragment(`  ${url}\n`)).toStrictEqual(expected);
    // A bare fragment has no "#", so `indexOf` gives -1 and the slice starts at 0. The fifth field
    // is ignored.
    expect(parseInviteFragment(` ${inviteFragment(url)}.later `)).toStrictEqual(expected);
  });

  test("an unreadable description leaves the link valid", () => {
    const link = `v1.${roomId}.${secret}`;
    // These fail at different steps, in base64url decoding, in `JSON.parse` or in the schema, and
    // all end in the same `catch`.
    const unreadable = [
      "",
      ".",
      ".a",
      ".a b",
      ...["no json", "null", '{"hostName":"A","title":"B","mode":"x"}'].map(
        (text) => `.${b64url.encode(text)}`,
      ),
    ];
    for (const meta of unreadable) {
      expect(parseInviteFragment(link + meta), meta).toStrictEqual({ roomId, secret, meta: null });
    }
    // An unknown `on` is read as `unknown` and dropped, so it doesn't cost the rest of the
    // description.
    const otherPlace = b64url.encode('{"hostName":"A","title":"B","mode":"chat","on":"moon"}');
    expect(parseInviteFragment(`${link}.${otherPlace}`)?.meta).toStrictEqual({
      hostName: "A",
      title: "B",
      mode: "chat",
    });
  });

  test.each([
    `v2.${roomId}.${secret}`,
    `v1.${roomId}x.${secret}`,
    `v1.${roomId.slice(1)}.${secret}`,
    `v1.${roomId}.${secret.slice(1)}+`,
    `v1.${roomId}`,
    "",
  ])("%j is no invite", (text) => {
    expect(parseInviteFragment(text)).toBeNull();
  });
});

test("participants are accounts or peers", () => {
  expect(participantUserId(accountParticipant("u1"))).toBe("u1");
  expect(participantUserId(peerParticipant("k1"))).toBeNull();
  for (const id of ["account:", "guest:a", "peer:a\n", `peer:${"a".repeat(65)}`]) {
    expect(ParticipantId.safeParse(id).success, id).toBe(false);
  }
});

test("references to models are taken apart at their first separator", () => {
  // Only the first colon separates; the one in "m:1" stays in the reference.
  expect(parseAnswerWith("own:p/m:1")).toEqual({ source: "own", ref: "p/m:1" });
  for (const value of [null, "", "guest:x", "host:", "own", "own:a\nb"]) {
    expect(parseAnswerWith(value), String(value)).toBeNull();
  }
  expect(parsePeerModelRef("peer-k1/ollama/llama3")).toEqual({ keyId: "k1", ref: "ollama/llama3" });
  // An empty reference passes here, while an empty key doesn't.
  expect(parsePeerModelRef("peer-abc/")).toEqual({ keyId: "abc", ref: "" });
  for (const ref of ["peer-/x", "peer-abc", "ollama/llama3"]) {
    expect(parsePeerModelRef(ref), ref).toBeNull();
  }
});

test("a lent tool belongs to the peer whose key it names", () => {
  const name = lentToolName("abcdefgh12345678", "search");
  expect(name).toBe("coop_abcdefgh__search");
  expect(lentToolOf(name, "peer:abcdefgh12345678")).toBe("search");
  expect(lentToolOf(name, "account:abcdefgh12345678")).toBeNull();
  // The name carries the key's first eight characters, and this key differs in the eighth.
  expect(lentToolOf(name, "peer:abcdefgX12345678")).toBeNull();
  expect(lentToolOf("coop_abcdefgh__", "peer:abcdefgh12345678")).toBeNull();
});

test("settings without a navigator have none, but a change of other settings leaves it alone", () => {
  const older = {
    shareModels: true,
    sharedRequestsPerDay: null,
    sharedSpendPerDayUsd: null,
    guestsKeepCopy: true,
    allowGuestModels: false,
  };
  // Parsing full settings fills in `navigator`; parsing a change must not, or the null would
  // overwrite the chosen one.
  expect(CoopSettings.parse(older)).toStrictEqual({ ...older, navigator: null });
  expect(CoopSettingsPatch.parse({ shareModels: false })).toStrictEqual({ shareModels: false });
});
