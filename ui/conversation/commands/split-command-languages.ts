/** A piece of a command, in the language of the program that reads it; empty for plain text. */
export interface CommandPart {
  readonly lines: readonly string[];
  readonly lang: string;
}

/** Parts a command from the texts that it feeds to other programs, so that each is coloured as its own. */
export function splitCommandLanguages(command: string): CommandPart[] {
  const lang = shellLanguageOf(command);
  const lines = command === "" ? [] : command.split("\n");
  if (lang === "powershell") return [{ lines, lang }];
  const parts: CommandPart[] = [];
  let start = 0;
  for (let at = 0; at < lines.length; at++) {
    const line = lines[at] ?? "";
    const heredoc = heredocOf(line);
    if (!heredoc) continue;
    const end = lines.findIndex((later, index) => index > at && heredoc.endsAt(later));
    if (end < 0) continue;
    parts.push({ lines: lines.slice(start, at + 1), lang });
    parts.push({
      lines: lines.slice(at + 1, end),
      lang: commandTargetLanguage(heredoc.command) ?? "",
    });
    start = end;
    at = end;
  }
  parts.push({ lines: lines.slice(start), lang });
  return parts.filter((part) => part.lines.length > 0);
}

const cmdlet =
  /(?:^|\||;|\(|\{|&&) *(?:Get|Set|New|Remove|Select|Where|ForEach|Write|Out|Test|Start|Stop|Restart|Invoke|Copy|Move|Rename|Import|Export|ConvertTo|ConvertFrom|Measure|Sort|Format|Add|Clear|Join|Split|Resolve|Push|Pop|Expand|Compress|Enable|Disable|Wait|Read|Update|Install|Uninstall|Register|Unregister|Group|Compare|Tee)-[A-Z][A-Za-z]+\b/m;
const powerShellWord =
  /\$env:\w|\[(?:System|IO)\.\w|\[(?:Environment|Convert|Math)\]|\s-(?:ErrorAction|LiteralPath|NoProfile|ExecutionPolicy)\b/;

export const shellLanguageOf = (command: string): "powershell" | "shellscript" =>
  cmdlet.test(command) || powerShellWord.test(command) ? "powershell" : "shellscript";

interface Heredoc {
  /** The line without the operator. */
  readonly command: string;
  readonly endsAt: (line: string) => boolean;
}

function heredocOf(line: string): Heredoc | null {
  // A here-string holds its text in the line itself.
  const match = /<<(-?) *(['"]?)([A-Za-z_][\w-]*)\2/.exec(line.replaceAll("<<<", "   "));
  if (!match) return null;
  const [operator, dash, , word] = match;
  return {
    command: `${line.slice(0, match.index)} ${line.slice(match.index + operator.length)}`,
    endsAt: (later) => (dash ? later.replace(/^\t+/, "") : later) === word,
  };
}

const interpreterLanguages: readonly (readonly [program: RegExp, language: string])[] = [
  [/^(?:python[\d.]*|py)$/, "python"],
  [/^(?:node|deno|bun)$/, "javascript"],
  [/^(?:tsx|ts-node)$/, "typescript"],
  [/^(?:bash|sh|zsh|dash)$/, "shellscript"],
  [/^(?:pwsh|powershell)$/, "powershell"],
  [/^(?:ruby|irb)$/, "ruby"],
  [/^perl$/, "perl"],
  [/^php$/, "php"],
  [/^(?:psql|sqlite3|mysql|duckdb|clickhouse-client)$/, "sql"],
];

/** The language of what a command line reads: that of its program, or of the file that it writes. */
export function commandTargetLanguage(line: string): string | null {
  const commands = line.split(/\|\||&&|;|\|&?|(?<![<>\d])&(?!>)/).map((part) => part.trim());
  const last = commands.findLast((part) => part !== "") ?? "";
  const words = last
    .split(/\s+/)
    .filter((word) => !/^\w+=/.test(word) && !["sudo", "exec", "env"].includes(word));
  const program = words[0]?.split("/").at(-1) ?? "";
  const interpreter = interpreterLanguages.find(([pattern]) => pattern.test(program));
  if (interpreter) return interpreter[1];

  const redirected = /(?<!\d)>>? *(['"]?)([^\s'"<>|&;]+)\1/.exec(last)?.[2];
  const teed = program === "tee" ? words.slice(1).find((word) => !word.startsWith("-")) : undefined;
  const file = (redirected ?? teed)?.split("/").at(-1)?.toLowerCase();
  if (!file) return null;
  return file.slice(file.lastIndexOf(".") + 1);
}
