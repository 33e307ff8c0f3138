import { COMMAND_NO_OUTPUT, COMMAND_TIMED_OUT, EXIT_CODE_LINE } from "@velmora/protocol/tool-texts";

export interface CommandResult {
  readonly output: string;
  readonly exitCode: number | null;
  /** What ended the command when it didn't end by itself. */
  readonly note: string | null;
}

/** Parts a command's output from how it ended, which stands in the last paragraph. */
export function parseBashResult(text: string): CommandResult {
  const cut = text.lastIndexOf("\n\n");
  const end = cut < 0 ? "" : text.slice(cut + 2);
  const exitCode = EXIT_CODE_LINE.exec(end)?.[1];
  if (exitCode === undefined && !end.startsWith(COMMAND_TIMED_OUT))
    return { output: text, exitCode: null, note: null };
  const before = text.slice(0, cut);
  return {
    output: before === COMMAND_NO_OUTPUT ? "" : before,
    exitCode: exitCode === undefined ? null : Number(exitCode),
    note: exitCode === undefined ? (end.split("\n", 1)[0] ?? "") : null,
  };
}
