import type { Redirection } from "./redirections.ts";
import type { ShellWord } from "./shell-folders.ts";
import { shellJoin } from "./shell-lexer.ts";

/** Options by which an otherwise harmless program runs another one, or writes a file. */
interface ProgramOptions {
  /** Their value is a command line. */
  readonly runs?: readonly string[];
  /** Their value is a file that is written. */
  readonly writes?: readonly string[];
  /** All letters that take a value, where one of them matters: what follows them is no option. */
  readonly valued?: string;
}

const PROGRAMS: Readonly<Record<string, ProgramOptions>> = {
  rg: { runs: ["--pre", "--hostname-bin"] },
  tar: {
    runs: [
      ...["--to-command", "--checkpoint-action", "--use-compress-program", "-I", "-F"],
      ...["--info-script", "--new-volume-script", "--rsh-command", "--rmt-command"],
    ],
    valued: "CFHIKLNTVXbfg",
  },
  sort: { runs: ["--compress-program"], writes: ["--output", "-o"], valued: "STkot" },
  find: { writes: ["-fprint", "-fprint0", "-fprintf", "-fls"] },
  "git log": { writes: ["--output"] },
  "git show": { writes: ["--output"] },
  "git diff": { writes: ["--output"] },
  "git format-patch": { writes: ["--output", "--output-directory", "-o"], valued: "ov" },
  "git archive": { runs: ["--exec"], writes: ["--output", "-o"], valued: "o" },
  "git grep": { runs: ["--open-files-in-pager", "-O"], valued: "ABCOefm" },
  "git difftool": { runs: ["--extcmd", "-x"], valued: "tx" },
  "git rebase": { runs: ["--exec", "-x"], valued: "CXsx" },
  "git push": { runs: ["--receive-pack", "--exec"] },
  "git fetch": { runs: ["--upload-pack"] },
  "git pull": { runs: ["--upload-pack"] },
  "git clone": { runs: ["--upload-pack", "-u"], valued: "bcjou" },
  "git ls-remote": { runs: ["--upload-pack", "--exec"] },
};

export interface OptionEffects {
  /** Command lines that the program runs by itself. */
  readonly scripts: readonly string[];
  /** Files that it writes, as if its output were redirected there. */
  readonly redirections: readonly Redirection[];
}

const NONE: OptionEffects = { scripts: [], redirections: [] };

/** What a command does by its options, beyond what its name says. */
export function optionEffects(words: readonly ShellWord[]): OptionEffects {
  const [name, ...args] = words;
  const isGit = name?.text === "git";
  const key = isGit ? `git ${args[0]?.text}` : (name?.text ?? "");
  const program = Object.hasOwn(PROGRAMS, key) ? PROGRAMS[key] : undefined;
  if (!program) return NONE;

  const { runs = [], writes = [] } = program;
  const scripts: string[] = [];
  const redirections: Redirection[] = [];
  const options = isGit ? args.slice(1) : withDashes(args, name?.text === "tar", program);
  for (const [option, value] of optionValues(options, program)) {
    if (runs.includes(option)) scripts.push(commandOf(option, value.text));
    if (writes.includes(option)) redirections.push(writingTo(value));
  }
  return { scripts, redirections };
}

/** What a shell would be given to do the same. */
function commandOf(option: string, value: string): string {
  // It may also be a message.
  if (option === "--checkpoint-action") return /^exec=(.*)$/s.exec(value)?.[1] ?? "";
  const isProgram = option === "--pre" || option === "--hostname-bin";
  return isProgram && value !== "" ? shellJoin([value]) : value;
}

const writingTo = ({ text, expands }: ShellWord): Redirection => ({
  text: `> ${shellJoin([text])}`,
  target: text,
  writes: true,
  isUnknown: expands || /[*?[`]|\$\(/.test(text),
});

/** `tar xIf program archive` is `tar -x -I program -f archive`. */
function withDashes(
  args: readonly ShellWord[],
  isTar: boolean,
  { valued = "" }: ProgramOptions,
): readonly ShellWord[] {
  const [letters, ...rest] = args;
  if (!isTar || !letters || letters.text.startsWith("-")) return args;
  const values = [...letters.text].filter((letter) => valued.includes(letter));
  const options = values.flatMap((letter, index) => {
    const value = rest[index];
    return value ? [{ text: `-${letter}`, expands: false }, value] : [];
  });
  return [...options, ...rest.slice(values.length)];
}

/** The options among the words that run or write something, each with its value. */
function* optionValues(
  args: readonly ShellWord[],
  { runs = [], writes = [], valued = "" }: ProgramOptions,
): Generator<[option: string, value: ShellWord]> {
  const known = [...runs, ...writes];
  for (const [index, word] of args.entries()) {
    const { text } = word;
    if (text === "--") return;
    const next = args[index + 1] ?? { text: "", expands: false };
    const [written = "", ...rest] = text.split("=");
    // Long options may be cut short.
    const long = text.startsWith("--")
      ? known.find((option) => written.length > 2 && option.startsWith(written))
      : known.find((option) => option === text && option.length > 2);
    if (long !== undefined) {
      yield [long, rest.length > 0 ? { ...word, text: rest.join("=") } : next];
    } else if (/^-[^-]/.test(text) && valued !== "") {
      const at = [...text].findIndex((letter, place) => place > 0 && valued.includes(letter));
      const value = text.slice(at + 1);
      const option = `-${text[at]}`;
      if (at > 0 && known.includes(option)) {
        yield [option, value === "" ? next : { ...word, text: value }];
      }
    }
  }
}
