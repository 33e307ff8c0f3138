/*
 * Shows the substance of a permission request below its title: a command, a diff, a media prompt,
 * a list of computer steps or the plain input. PermissionDetail chooses the form by tool name, and
 * tools without a form of their own fall to OtherDetail. The input is read through asRecord and
 * asString, because its shape depends on the tool. The rows for edits come from editChangeRows,
 * which the permission card also uses for its dialog, so both views show the same change.
 */
import type { ChangeRow, PermissionRequest } from "@velmora/protocol/interactions";
import { type ReactNode, useContext, useMemo } from "react";
import { classNames } from "../../kit/class-names.ts";
import { HighlightedCommand } from "../commands/highlighted-command.tsx";
import { DiffCard } from "../diff/diff-card.tsx";
import { addedLines, editDiffRows } from "../diff/line-diff.ts";
import { computerActions, computerActionText } from "../steps/computer-actions.ts";
import { describeToolStep } from "../steps/describe-tool-step.ts";
import { pathExtension } from "../steps/file-paths.ts";
import { WorkspaceRootContext } from "../steps/step-contexts.ts";
import { asRecord, asString, type ToolInput } from "../steps/tool-call-input.ts";
import { connectorToolName } from "./permission-title.ts";

/** The lines that a call would change; none for calls that change no text. */
export function editChangeRows({
  toolName,
  input: given,
  position,
}: PermissionRequest): ChangeRow[] {
  const input = asRecord(given);
  // A write counts the whole content as added, whatever the file held before.
  if (toolName === "Write") return addedLines(asString(input.content));
  return editDiffRows(asString(input.old_string), asString(input.new_string), position);
}

/** Exactly what would run, change or be sent. */
export function PermissionDetail({ request }: { request: PermissionRequest }) {
  const { toolName, agent } = request;
  const input = asRecord(request.input);
  switch (toolName) {
    case "Bash": {
      // Shown here just for a sub-agent, because permissionTitle already puts the description into
      // the title when the main agent asks.
      const description = asString(input.description);
      return (
        <>
          {agent && description && <p>{description}</p>}
          <CodeBox>
            <HighlightedCommand command={asString(input.command)} />
          </CodeBox>
        </>
      );
    }
    case "Edit":
    case "Write":
      return <EditDetail request={request} />;
    case "GenerateImage":
    case "GenerateVideo":
    case "GenerateAudio":
      return <MediaDetail toolName={toolName} input={input} />;
    case "ComputerAction":
      return (
        <ol aria-label="Steps" className="list-decimal pl-5">
          {computerActions(input).map((action, index) => (
            // The steps of a question never change.
            // biome-ignore lint/suspicious/noArrayIndexKey: see above
            <li key={index}>{actionStepText(action)}</li>
          ))}
        </ol>
      );
    default:
      return <OtherDetail request={request} />;
  }
}

const boxClass =
  "max-h-60 overflow-auto whitespace-pre-wrap rounded-md bg-code-background px-3 py-2 wrap-anywhere";

/**
 * Fixed-width text unless `prose` is set. Long content scrolls inside the box, so that it can't
 * push the buttons far away.
 */
function CodeBox({ children, prose = false }: { children: ReactNode; prose?: boolean }) {
  return <div className={classNames(boxClass, !prose && "font-mono text-sm")}>{children}</div>;
}

function EditDetail({ request }: { request: PermissionRequest }) {
  // Holds as long as the request object stays the same one.
  const rows = useMemo(() => editChangeRows(request), [request]);
  // Line numbers need a known start: a Write begins at the top of the file, while an Edit has one
  // just when `position` is given.
  const { position, toolName } = request;
  return (
    <>
      <DiffCard
        rows={rows}
        language={pathExtension(asString(asRecord(request.input).file_path))}
        lineNumbers={toolName === "Write" || position !== undefined}
        limit={20}
      />
      {position && position.matches > 1 && (
        <p className="text-muted text-sm">
          This changes {position.matches} places. The first is shown, at line {position.line}.
        </p>
      )}
    </>
  );
}

function MediaDetail({ toolName, input }: { toolName: string; input: ToolInput }) {
  // Speech is the fallback for any kind but "music" and "sound", as in permissionTitle. It matters
  // below, since speech keeps its words in `text` and everything else in `prompt`.
  const isSpeech =
    toolName === "GenerateAudio" && !["music", "sound"].includes(asString(input.kind));
  const [voice, model] = [asString(input.voice), asString(input.model)];
  // Parts that are missing drop out. A voice "alto" and a model "m1" give "In the voice alto, with
  // m1"; the model alone gives "With m1".
  const how = [
    toolName === "GenerateAudio" && voice && `in the voice ${voice}`,
    model && `with ${model}`,
  ]
    .filter(Boolean)
    .join(", ");
  return (
    <>
      <CodeBox prose>{asString(isSpeech ? input.text : input.prompt)}</CodeBox>
      {how && <p className="text-muted text-sm">{how.charAt(0).toUpperCase() + how.slice(1)}</p>}
    </>
  );
}

/**
 * Fallback for the remaining tools. It borrows the wording of the step list by dressing the
 * request up as a tool call.
 */
function OtherDetail({ request: { toolName, input } }: { request: PermissionRequest }) {
  const root = useContext(WorkspaceRootContext);
  const call = { type: "tool_call" as const, id: "", name: toolName, input };
  const { verb, target } = describeToolStep(call, null, root);
  // Connector calls are shown as their full JSON input, so the person sees every argument that
  // would be sent and not a summary.
  const isConnector = toolName.startsWith("mcp__") || connectorToolName(toolName) !== null;
  return (
    <CodeBox>
      {target && !isConnector ? `${verb} ${target}` : JSON.stringify(input, null, 2)}
    </CodeBox>
  );
}

/**
 * Adds the literal keys or text to a step that has a summary, so the summary can't hide what would
 * be pressed or typed. If the words are "Save the file" and the key is "ctrl+s", the step reads
 * "Save the file (ctrl+s)".
 */
function actionStepText(action: ToolInput): string {
  const text = asString(action.text);
  const words = computerActionText(action, true);
  const hasSummary = asString(action.summary) !== "";
  if (action.action === "key") return hasSummary ? `${words} (${text})` : words;
  if (action.action !== "type") return words;
  const typed = hasSummary ? `${words} (types “${text}”)` : `${words} “${text}”`;
  // Just a real `true` counts, so a text such as "true" adds no note.
  return action.replace === true ? `${typed}, replacing what the field holds` : typed;
}
