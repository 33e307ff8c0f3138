import type { IconSource } from "../kit/icon.tsx";

/** A slash command that the window carries out itself. */
export interface ComposerCommand {
  readonly name: string;
  readonly description: string;
  readonly argumentHint?: string;
  readonly icon?: IconSource;
  /** Commands without it are only offered for completion. */
  readonly run?: (args: string) => void;
}

/** The command that a text calls, with what follows its name. */
export function commandCall(text: string, commands: readonly ComposerCommand[]) {
  const match = /^\/(\S+)\s*([\s\S]*)$/.exec(text);
  const command = commands.find(({ name, run }) => run && name === match?.[1]);
  return command ? { command, args: (match?.[2] ?? "").trim() } : null;
}

/** A text that begins with a command, cut after it. */
export function parseSlashCommand(text: string): { command: string; rest: string } | null {
  const command = /^\/[a-z][\w:.-]*(?=\s|$)/i.exec(text)?.[0];
  return command ? { command, rest: text.slice(command.length) } : null;
}
