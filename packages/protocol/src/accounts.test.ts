/*
 * Feeds raw values to the account schemas and made-up settings to `effectiveSafeguards`, mostly in
 * tables with values on either side of a limit. Refusals are checked by their message too where a
 * person would read it, so rewording one in the schemas fails here.
 */
import { describe, expect, test } from "vitest";
import {
  AutoLockMinutes,
  effectiveSafeguards,
  NetworkShareChange,
  NewScreenLock,
  Password,
  Username,
} from "./accounts.ts";

describe("a username", () => {
  test.each([" Ada.L-1_ ", "42", "a".repeat(32)])(
    "%j is taken, trimmed and in lower case",
    (name) => {
      // Trimming and lower-casing run before the pattern, so " Ada.L-1_ " passes as "ada.l-1_".
      expect(Username.parse(name)).toBe(name.trim().toLowerCase());
    },
  );

  // The pattern wants a letter or digit and then 1 to 31 more characters, so lengths 1 and 33 fall
  // just outside. The line break in the last name is inside it, where trimming doesn't reach.
  test.each(["a", "a".repeat(33), ".ada", "-ada", "_ada", "adá", "ada l", "ada\n1"])(
    "%j is refused",
    (name) => {
      // An array here must match in length too, so exactly one issue is allowed.
      expect(Username.safeParse(name).error?.issues).toMatchObject([
        { message: "2–32 characters: letters, digits, dot, dash or underscore" },
      ]);
    },
  );
});

test("a new password has 8 to 256 characters, blanks at its ends included", () => {
  expect(Password.parse(" secret ")).toBe(" secret ");
  expect(Password.safeParse("a".repeat(256)).success).toBe(true);
  expect(Password.safeParse("a".repeat(257)).success).toBe(false);
  // Seven characters, one short; going through the share's schema also shows that the issue's path
  // names the field.
  const change = NetworkShareChange.safeParse({ enabled: true, password: "seven77" });
  expect(change.error?.issues).toMatchObject([
    { path: ["password"], message: "At least 8 characters" },
  ]);
});

describe("the app lock", () => {
  // The fourth PIN from the top of the refused ones has digits of another script, which `[0-9]`
  // doesn't match.
  test.each([
    ["pin", "1234", null],
    ["pin", "12345678", null],
    ["pin", "123", "Use 4 to 8 digits."],
    ["pin", "123456789", "Use 4 to 8 digits."],
    ["pin", "12a4", "Use 4 to 8 digits."],
    ["pin", "١٢٣٤", "Use 4 to 8 digits."],
    ["password", "123456", null],
    ["password", "12345", "At least 6 characters."],
  ])("a %s %j: %s", (kind, secret, message) => {
    // An accepted secret has no issue and becomes null, as in the table.
    const issue = NewScreenLock.safeParse({ kind, secret }).error?.issues[0];
    expect(issue?.message ?? null).toBe(message);
    if (issue) expect(issue.path).toEqual(["secret"]);
  });

  test("locks by itself after the offered times only", () => {
    expect([0, 5, 60, 10, -5].map((minutes) => AutoLockMinutes.safeParse(minutes).success)).toEqual(
      [true, true, true, false, false],
    );
  });
});

describe("a person's safeguards", () => {
  const none = { sexual: false, hate: false, harassment: false, selfHarm: false };
  const some = { ...none, sexual: true, hate: true };
  // `profile` alone can keep safeguards on, as the row with `none` and "younger" shows.
  const system = (enabled: boolean, categories: typeof none, profile: "adult" | "younger") => ({
    enabled,
    categories,
    profile,
    crisisResources: "",
  });

  test.each([
    ["off goes before the system's switch", system(true, some, "younger"), "off", null],
    ["inherit follows a switch that is off", system(false, some, "adult"), "inherit", null],
    [
      "on needs no switch",
      system(false, some, "adult"),
      "on",
      { categories: ["sexual", "hate"], younger: false },
    ],
    [
      "the younger profile counts without categories",
      system(true, none, "younger"),
      "inherit",
      { categories: [], younger: true },
    ],
    ["nothing to guard is none", system(true, none, "adult"), "on", null],
  ] as const)("%s", (_, settings, person, expected) => {
    expect(effectiveSafeguards(settings, person)).toEqual(expected);
  });
});
