import type { ShellWord } from "./shell-folders.ts";
import { shellJoin } from "./shell-lexer.ts";

interface Wrapper {
  /** Options that take the next word as their value. */
  readonly valued: string;
  /** Words after the options that belong to the wrapper itself. */
  readonly positional?: number;
  /**
   * Approving the inner command approves a `same` one. A `separate` one has to be approved beside
   * the wrapper, and a `checked` one is only held against deny rules and dangers.
   */
  readonly inner: "same" | "separate" | "checked";
}

const WRAPPERS: Readonly<Record<string, Wrapper>> = {
  env: { valued: "-u -C --unset --chdir", inner: "checked" },
  nohup: { valued: "", inner: "same" },
  nice: { valued: "-n --adjustment", inner: "same" },
  timeout: { valued: "-k -s --kill-after --signal", positional: 1, inner: "same" },
  time: { valued: "-f -o --format --output", inner: "same" },
  command: { valued: "", inner: "same" },
  exec: { valued: "-a", inner: "same" },
  stdbuf: { valued: "-i -o -e --input --output --error", inner: "same" },
  ionice: { valued: "-c -n -p --class --classdata", inner: "same" },
  setsid: { valued: "", inner: "same" },
  builtin: { valued: "", inner: "same" },
  coproc: { valued: "", inner: "same" },
  // Zsh only.
  noglob: { valued: "", inner: "same" },
  nocorrect: { valued: "", inner: "same" },
  "-": { valued: "", inner: "same" },
  repeat: { valued: "", positional: 1, inner: "same" },
  sudo: {
    valued:
      "-u -g -C -D -h -p -r -R -t -T -U --user --group --close-from --chdir --host --prompt " +
      "--role --chroot --type --command-timeout --other-user",
    inner: "separate",
  },
  doas: { valued: "-u -C", inner: "separate" },
  xargs: {
    valued:
      "-I -J -L -R -S -n -P -s -d -E -a --max-args --max-procs --max-chars --delimiter " +
      "--arg-file --process-slot-var",
    inner: "separate",
  },
};

export type Unwrapped =
  | {
      readonly words: readonly ShellWord[];
      readonly inner: Wrapper["inner"];
      /** The wrapper may run it in another folder. */
      readonly moves: boolean;
    }
  | { readonly script: string };

/** The command that another one runs from its arguments; undefined when it runs none. */
export function unwrap(name: string, args: readonly ShellWord[]): Unwrapped | undefined {
  const wrapper = Object.hasOwn(WRAPPERS, name) ? WRAPPERS[name] : undefined;
  if (!wrapper) return undefined;

  const valued = wrapper.valued.split(" ");
  const options: string[] = [];
  let at = 0;
  for (let word = args[at]?.text; word !== undefined; word = args[at]?.text) {
    // To `env`, variables may have any name.
    const isOption = /^-./.test(word) || (name === "env" && /^-$|=/.test(word));
    if (!isOption) break;
    const script = name === "env" ? splitString(word, args.slice(at + 1)) : undefined;
    if (script !== undefined) return { script };
    options.push(word);
    at += takesValue(word, valued) ? 2 : 1;
    if (word === "--" && name !== "env") break;
  }
  const looksUp = name === "command" && options.some((option) => /^-[A-Za-z]*[vV]/.test(option));
  const words = args.slice(at + (wrapper.positional ?? 0));
  if (looksUp || words.length === 0) return undefined;

  const chdir = { env: /^(?:-C|--c)/, sudo: /^(?:-D|--chd|-R|--chr)/ }[name];
  const moves = chdir !== undefined && options.some((option) => chdir.test(option));
  // `time -o` writes a file, which no rule for the inner command approves.
  const writes = name === "time" && options.some((option) => option !== "-p");
  return { words, inner: writes ? "checked" : wrapper.inner, moves };
}

/** Long options may be cut short, and short ones may share a dash, as in `xargs -0I {}`. */
function takesValue(option: string, valued: readonly string[]): boolean {
  if (/^--./.test(option)) return valued.some((each) => each.startsWith(option));
  const letters = [...option.slice(1)];
  const first = letters.findIndex((letter) => valued.includes(`-${letter}`));
  return first !== -1 && first === letters.length - 1;
}

/** `env -S` takes a whole command in one word. */
function splitString(option: string, after: readonly ShellWord[]): string | undefined {
  const texts = after.map(({ text }) => text);
  const attached = /^(?:-[0iv]*S|--s[a-z-]*=)(.+)$/s.exec(option)?.[1];
  if (attached !== undefined) return `${attached} ${shellJoin(texts)}`;
  if (!/^(?:-[0iv]*S|--s[a-z-]*)$/.test(option) || texts.length === 0) return undefined;
  return `${texts[0]} ${shellJoin(texts.slice(1))}`;
}
