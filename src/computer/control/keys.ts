import { ActionRefused } from "./action-result.ts";

/** A helper call has a limited time, so a long text goes in several. */
const PIECE_CHARS = 400;

/** The keys of a text like "cmd+s". */
export function parseKeys(text: string | undefined): string[] {
  const keys = (text ?? "")
    .split("+")
    .map((key) => key.trim().toLowerCase())
    .filter((key) => key !== "");
  if (keys.length === 0) throw new ActionRefused('Which keys? Like "cmd+s" or "return".');
  return keys;
}

const SWITCHES = [
  "cmd+tab",
  "cmd+shift+tab",
  "cmd+space",
  "alt+tab",
  "alt+shift+tab",
  "win",
  "win+s",
];

/** Whether the keys bring another app to the front, in whichever app they are pressed. */
export function switchesApp(keys: readonly string[], platform: string): boolean {
  const names = platform === "darwin" ? ON_MAC : ELSEWHERE;
  return SWITCHES.includes(keys.map((key) => names[key] ?? key).join("+"));
}

const BOTH = { option: "alt", opt: "alt", control: "ctrl" };
const ON_MAC: Readonly<Record<string, string>> = {
  ...BOTH,
  command: "cmd",
  meta: "cmd",
  super: "cmd",
};
const ELSEWHERE: Readonly<Record<string, string>> = {
  ...BOTH,
  command: "ctrl",
  cmd: "ctrl",
  meta: "win",
  super: "win",
};

export const selectAll = (platform: string) => [platform === "darwin" ? "cmd" : "ctrl", "a"];

export function typedPieces(text: string): string[] {
  const characters = [...text];
  const pieces: string[] = [];
  for (let at = 0; at < characters.length; at += PIECE_CHARS) {
    pieces.push(characters.slice(at, at + PIECE_CHARS).join(""));
  }
  return pieces;
}

/** A sum like "12+30=" is meant to be typed, though it reads like keys pressed together. */
export const isArithmetic = (text: string) =>
  text.length >= 2 && /\d/.test(text) && /^[\d .,+\-*/×÷%=()^]+$/.test(text);
