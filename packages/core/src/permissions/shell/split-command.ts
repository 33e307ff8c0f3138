import { type Unwrapped, unwrap } from "./command-wrappers.ts";
import { gitSubcommand } from "./git-subcommand.ts";
import {
  echoedText,
  findActions,
  isHereString,
  plainName,
  readsScriptFromInput,
  SHELLS,
  scriptArgument,
  watchedScript,
} from "./inner-scripts.ts";
import {
  ALIAS_DEFINITION,
  CASE_STATEMENT,
  COMMAND_SUBSTITUTION,
  FUNCTION_DEFINITION,
  GNU_PARALLEL,
  runsUnseenCode,
  SHELL_INPUT,
  TOO_MUCH,
  UNREADABLE,
  VARIABLE_COMMAND,
} from "./opaque-reasons.ts";
import { optionEffects } from "./program-options.ts";
import { type Redirection, takeRedirections } from "./redirections.ts";
import { onlyEditsText, sedScripts } from "./sed-script.ts";
import {
  FolderWalk,
  foldersAfterCd,
  holdsSubstitution,
  type ShellFolders,
  type ShellWord,
  WHERE_IT_BEGAN,
} from "./shell-folders.ts";
import { ASSIGNMENT, lex, shellJoin } from "./shell-lexer.ts";
import { LEADING_RESERVED, simpleCommands, type TopLevelCommand } from "./simple-commands.ts";

/** One command that a line runs, as its program receives it. */
export interface FoundCommand {
  readonly words: readonly ShellWord[];
  readonly redirections: readonly Redirection[];
  readonly folders: ShellFolders;
}

export interface SplitCommand {
  /** The text of every command at any depth, for rules that forbid or ask. */
  readonly parts: readonly string[];
  readonly commands: readonly FoundCommand[];
  /** What has to be approved: of each group, any one text. */
  readonly allow: readonly (readonly string[])[];
  /** The first construct whose effect can't be known before the line runs. */
  readonly opaque?: string;
}

/**
 * Finds every command that a line would run: in lists and pipelines, behind wrappers such as
 * `sudo`, in scripts for a shell, in substitutions, behind variables set on the same line.
 */
export function splitCommand(command: string): SplitCommand {
  const splitter = new Splitter();
  const { groups } = splitter.script(command, { folders: WHERE_IT_BEGAN, depth: 0 });
  const { parts, commands, opaque } = splitter;
  return { parts: [...parts], commands, allow: groups, ...(opaque ? { opaque } : {}) };
}

const CLOSERS: ReadonlySet<string> = new Set("fi done esac } ) then else do".split(" "));
const FOLDER_CHANGERS: ReadonlySet<string> = new Set("cd chdir pushd popd".split(" "));
const DECLARATIONS: ReadonlySet<string> = new Set(
  "export declare typeset readonly local".split(" "),
);
/** They evaluate `name[…]`, substitutions in it included, even when it was quoted. */
const EVALUATE_INDEXES: ReadonlySet<string> = new Set(
  "printf test [ [[ read unset let declare typeset local export readonly integer float".split(" "),
);

const MAX_DEPTH = 40;
/** Characters that one analysis reads, each as often as it is nested or repeated by a variable. */
const MAX_TEXT = 1_000_000;

type Group = readonly string[];

interface Place {
  readonly folders: ShellFolders;
  readonly depth: number;
  /** What the command before it in the pipeline prints, when that can be read. */
  readonly input?: string;
}

interface Script {
  readonly groups: readonly Group[];
  readonly end: ShellFolders;
}

/** What has to be approved for one command. */
interface Approval {
  /** Any of these texts approves the command itself. */
  readonly same: readonly string[];
  readonly separate: readonly Group[];
  /** Where the shell then stands, if the command may have moved it. */
  readonly moved?: ShellFolders;
}

const NOTHING: Approval = { same: [], separate: [] };

class Splitter {
  readonly parts = new Set<string>();
  readonly commands: FoundCommand[] = [];
  opaque: string | undefined;
  #textLeft = MAX_TEXT;
  /** The line sets a variable that says where `cd` leads. */
  #bendsCd = false;

  /** Reads a whole script. The texts of its substitutions are checked, and need no approval. */
  script(text: string, place: Place): Script {
    if (!this.#mayRead(text.length, place)) {
      this.parts.add(text);
      return { groups: [[text]], end: null };
    }
    const { parts, opaque } = simpleCommands(text);
    if (opaque) this.#note(opaque);

    const walk = new FolderWalk(place.folders);
    const variables = new Map<string, string>();
    const groups: Group[] = [];
    const bodies: { readonly body: string; readonly folders: ShellFolders }[] = [];
    for (const [index, part] of parts.entries()) {
      const folders = walk.enter(part);
      const input = part.piped ? echoedText(parts[index - 1]?.text ?? "") : place.input;
      const here = { folders, depth: place.depth, ...(input === undefined ? {} : { input }) };
      const approval = this.#written(part, here);
      if (approval) groups.push(approval.same, ...approval.separate);
      walk.leave(part, parts[index + 1], approval?.moved);
      this.#readWithVariables(part.text, variables, here);
      bodies.push(...part.bodies.map((body) => ({ body, folders })));
    }
    for (const { body, folders } of bodies) this.script(body, { folders, depth: place.depth + 1 });
    return { groups, end: walk.end };
  }

  #note(reason: string): void {
    this.opaque ??= reason;
  }

  #mayRead(length: number, { depth }: Place): boolean {
    this.#textLeft -= length;
    const may = this.#textLeft >= 0 && depth <= MAX_DEPTH;
    if (!may) this.#note(TOO_MUCH);
    return may;
  }

  /** A command as it stands in a script; undefined for a word that only closes a compound. */
  #written({ text, opens, closes }: TopLevelCommand, place: Place): Approval | undefined {
    const { command, redirections } = takeRedirections(text);
    const lexed = lex(command);
    if (lexed.broken) this.#note(UNREADABLE);
    const words = lexed.words.map((word, at) => ({ text: word, expands: !!lexed.expands[at] }));
    // The parenthesis belongs to the subshell, and not to the last word.
    const endsSubshell = closes > 0 && opens === 0;
    const own = endsSubshell ? withoutClosingParens(words) : words;
    const isCloser = words.length > 0 && own.every((word) => CLOSERS.has(word.text));
    if (isCloser && redirections.length === 0) return undefined;

    this.parts.add(text);
    const approval = this.#command(own, redirections, place);
    const [asWritten = text, ...inner] = approval.same;
    const whole = endsSubshell ? commandText(words, redirections) : asWritten;
    return { ...approval, same: [...new Set([text, whole, ...inner])] };
  }

  /** A command by its words. The first text that approves it is its own. */
  #command(
    words: readonly ShellWord[],
    redirections: readonly Redirection[],
    place: Place,
  ): Approval {
    const text = commandText(words, redirections);
    if (text === "") return NOTHING;
    this.parts.add(text);
    // `git push 2>&1` is still a `git push`.
    if (redirections.length > 0 && words.length > 0) this.parts.add(commandText(words, []));
    if (!this.#mayRead(text.length, place)) return { same: [text], separate: [] };
    const written = optionEffects(words).redirections;
    this.commands.push({
      ...{ words, folders: place.folders },
      redirections: [...redirections, ...written],
    });
    const inside = this.#insideCommand(words, redirections, { ...place, depth: place.depth + 1 });
    return { ...inside, same: [text, ...inside.same] };
  }

  #insideCommand(
    words: readonly ShellWord[],
    redirections: readonly Redirection[],
    place: Place,
  ): Approval {
    const [first, ...args] = words;
    if (!first) return NOTHING;
    /** An inner command that is held against deny rules and dangers, but approves nothing. */
    const checked = (inner: readonly ShellWord[]): Approval => ({
      ...this.#command(inner, redirections, place),
      same: [],
    });

    if (first.text === "case") {
      this.#note(CASE_STATEMENT);
      return NOTHING;
    }
    if (first.text === "function") {
      this.#note(FUNCTION_DEFINITION);
      const body = args.findIndex(({ text }) => /[{(]$/.test(text));
      return checked(body === -1 ? args.slice(1) : args.slice(body + 1));
    }
    const opened = withoutOpening(words);
    if (opened !== words) return this.#command(opened, redirections, place);

    const nameAt = words.findIndex(({ text }) => !ASSIGNMENT.test(text));
    if (nameAt > 0) {
      const approval = checked(words.slice(nameAt));
      return approval.moved === undefined ? approval : { ...approval, moved: null };
    }
    if (nameAt === -1) return NOTHING;

    const isPattern = /[*?[]/.test(first.text) && !/^\[\[?$/.test(first.text);
    if (first.expands || isPattern) {
      this.#note(VARIABLE_COMMAND);
      return NOTHING;
    }
    const name = plainName(first.text);
    if (name !== first.text && name !== "") {
      return checked([{ text: name, expands: false }, ...args]);
    }
    return this.#namedCommand(name, args, redirections, place);
  }

  #namedCommand(
    name: string,
    args: readonly ShellWord[],
    redirections: readonly Redirection[],
    place: Place,
  ): Approval {
    const texts = args.map(({ text }) => text);
    if (EVALUATE_INDEXES.has(name) && texts.some(runsInIndex)) this.#note(COMMAND_SUBSTITUTION);
    if (FOLDER_CHANGERS.has(name)) {
      const isKnown = name !== "popd" && !this.#bendsCd;
      return { ...NOTHING, moved: isKnown ? foldersAfterCd(args, place.folders) : null };
    }
    const unwrapped = unwrap(name, args);
    if (unwrapped) return this.#wrapped(unwrapped, redirections, place);
    if (SHELLS.has(name)) return this.#shell(texts, redirections, place);

    switch (name) {
      case "git": {
        const { subcommand, rest } = gitSubcommand(texts);
        if (subcommand === undefined) return NOTHING;
        if (subcommand === texts[0]) return this.#byOptions(name, args, place);
        const inner = [name, subcommand].map((text) => ({ text, expands: false }));
        const words = [...inner, ...args.slice(args.length - rest.length)];
        const moves = texts.slice(0, -rest.length - 1).some((text) => text.startsWith("-C"));
        const there = moves ? { ...place, folders: null } : place;
        return { same: [], separate: this.#command(words, redirections, there).separate };
      }
      case "sed":
        if (!sedScripts(texts)?.every(onlyEditsText)) this.#note(runsUnseenCode(name));
        return NOTHING;
      case "parallel":
        this.#note(GNU_PARALLEL);
        return NOTHING;
      case "busybox":
        return args.length === 0 || texts[0]?.startsWith("-")
          ? NOTHING
          : this.#separately(args, redirections, place);
      case "watch":
        return this.#scriptApart(watchedScript(texts), place);
      case "eval": {
        this.#note(runsUnseenCode(name));
        const { end } = this.script(texts.join(" "), place);
        return { ...NOTHING, moved: end };
      }
      case "source":
      case ".":
        this.#note(runsUnseenCode(name));
        return NOTHING;
      case "alias":
        if (texts.some((text) => text.includes("="))) this.#note(ALIAS_DEFINITION);
        return NOTHING;
      case "[[": {
        // Zsh takes a command right behind the condition of an `if`.
        const end = texts.indexOf("]]");
        const behind = end === -1 ? [] : args.slice(end + 1);
        return behind.length > 0 ? this.#separately(behind, redirections, place) : NOTHING;
      }
      case "printf": {
        // `printf -v PATH x` sets a variable, which a rule for printing text doesn't approve.
        const setsVariable = texts[0]?.startsWith("-v");
        return setsVariable ? { same: [], separate: [[shellJoin(texts)]] } : NOTHING;
      }
      case "trap":
        return this.#scriptApart(texts[0] ?? "", place);
      case "find":
        return {
          same: [],
          separate: findActions(args).flatMap(
            (action) => this.#separately(action, [], place).separate,
          ),
        };
      default:
        return this.#byOptions(name, args, place);
    }
  }

  /** What a program runs because an option says so has to be approved beside it. */
  #byOptions(name: string, args: readonly ShellWord[], place: Place): Approval {
    const { scripts } = optionEffects([{ text: name, expands: false }, ...args]);
    return {
      same: [],
      separate: scripts.flatMap((script) => this.#scriptApart(script, place).separate),
    };
  }

  #wrapped(unwrapped: Unwrapped, redirections: readonly Redirection[], place: Place): Approval {
    if ("script" in unwrapped) return this.#scriptApart(unwrapped.script, place);
    const { words, inner, moves } = unwrapped;
    const there = moves ? { ...place, folders: null } : place;
    if (inner === "separate") return this.#separately(words, redirections, there);
    const approval = this.#command(words, redirections, there);
    return inner === "same" ? approval : { ...approval, same: [] };
  }

  #separately(
    words: readonly ShellWord[],
    redirections: readonly Redirection[],
    place: Place,
  ): Approval {
    const { same, separate } = this.#command(words, redirections, place);
    return { same: [], separate: same.length > 0 ? [same, ...separate] : separate };
  }

  #scriptApart(script: string, place: Place): Approval {
    return { same: [], separate: this.script(script, place).groups };
  }

  #shell(args: readonly string[], redirections: readonly Redirection[], place: Place): Approval {
    const script = scriptArgument(args);
    if (script !== undefined) return this.#scriptApart(script, place);
    if (!readsScriptFromInput(args, redirections)) return NOTHING;
    this.#note(SHELL_INPUT);
    const texts = redirections.filter(isHereString).map(({ target }) => target);
    if (place.input !== undefined) texts.push(place.input);
    for (const text of texts) this.script(text, { folders: place.folders, depth: place.depth });
    return NOTHING;
  }

  /** Remembers the variables that a command sets, or reads the command with those known so far. */
  #readWithVariables(text: string, variables: Map<string, string>, place: Place): void {
    if (variables.size === 0 && !text.includes("=")) return;
    const filled = this.#fillIn(text, variables);
    const { words } = lex(filled);
    const set = DECLARATIONS.has(words[0] ?? "") ? words.slice(1) : words;
    if (set.length > 0 && set.every((word) => ASSIGNMENT.test(word) || /^-\w+$/.test(word))) {
      for (const word of set) {
        this.#bendsCd ||= /^(?:CDPATH|HOME)=/.test(word);
        const border = word.indexOf("=");
        if (border > 0) variables.set(word.slice(0, border), word.slice(border + 1));
      }
    } else if (filled !== text) {
      this.script(filled, { folders: place.folders, depth: place.depth + 1 });
    }
  }

  #fillIn(text: string, variables: ReadonlyMap<string, string>): string {
    if (variables.size === 0) return text;
    return text.replace(/\$(?:\{(\w+)\}|(\w+))/g, (written, braced, plain) => {
      const value = variables.get(braced ?? plain);
      if (value === undefined) return written;
      this.#textLeft -= value.length;
      if (this.#textLeft >= 0) return value;
      this.#note(TOO_MUCH);
      return written;
    });
  }
}

/** Words as a rule compares them. Redirections count: a rule for `git log` doesn't cover them. */
function commandText(words: readonly ShellWord[], redirections: readonly Redirection[]): string {
  const command = shellJoin(words.map(({ text }) => text));
  return [command, ...redirections.map(({ text }) => text)].filter((text) => text !== "").join(" ");
}

/** The command behind words and parentheses that open a compound. */
function withoutOpening(words: readonly ShellWord[]): readonly ShellWord[] {
  let at = 0;
  let [first] = words;
  let isSubshell = false;
  while (first && (LEADING_RESERVED.has(first.text) || first.text.startsWith("("))) {
    isSubshell ||= first.text.startsWith("(");
    const text = first.text.replace(/^\(+/, "");
    const isWhole = text === "" || LEADING_RESERVED.has(first.text);
    if (isWhole) at++;
    first = isWhole ? words[at] : { ...first, text };
  }
  if (first === words[0]) return words;
  const rest = first ? [first, ...words.slice(at + 1)] : [];
  return isSubshell ? withoutClosingParens(rest) : rest;
}

function withoutClosingParens(words: readonly ShellWord[]): readonly ShellWord[] {
  const last = words.at(-1);
  if (!last?.text.endsWith(")")) return words;
  let end = last.text.length;
  while (last.text[end - 1] === ")") end--;
  const stripped = end === 0 ? [] : [{ ...last, text: last.text.slice(0, end) }];
  return [...words.slice(0, -1), ...stripped];
}

function runsInIndex(word: string): boolean {
  const index = word.indexOf("[");
  return index !== -1 && holdsSubstitution(word.slice(index + 1));
}
