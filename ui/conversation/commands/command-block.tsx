import { classNames } from "../../kit/class-names.ts";
import { CommandOutput } from "./command-output.tsx";
import { HighlightedCommand } from "./highlighted-command.tsx";

interface Props {
  readonly command: string;
  readonly output: string;
  readonly live: boolean;
  /** The command in a box of its own, with its output below it. */
  readonly split?: boolean;
}

/** A shell command with what it put out. */
export function CommandBlock({ command, output, live, split = false }: Props) {
  const boxClass = "overflow-hidden rounded-md bg-code-background";
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for the fields of a form
    <div
      role="group"
      aria-label="Command"
      className={split ? "flex flex-col gap-1" : classNames(boxClass, "divide-y divide-border")}
    >
      <pre
        className={classNames(
          "vm-code-text px-3 py-2 wrap-anywhere whitespace-pre-wrap",
          split && boxClass,
        )}
      >
        <span className="text-muted select-none">$ </span>
        <HighlightedCommand command={command} />
      </pre>
      <CommandOutput text={output} live={live} bare={split} />
    </div>
  );
}
