/*
 * Draws a tool step as one line that toggles a detail below it. The call passes through
 * displayedToolCall, then describeToolStep turns it, the result text and the root into verb,
 * target and meta. Tools on a file get PathStepHeader and others DisclosureButton; both share the
 * open state and the extras behind the words.
 */
import { type ReactNode, useContext, useState } from "react";
import { ThinkingDots } from "../../kit/thinking-dots.tsx";
import type { ToolStep } from "../transcript-types.ts";
import { describeToolStep } from "./describe-tool-step.ts";
import { DisclosureButton } from "./disclosure-button.tsx";
import { displayedToolCall } from "./displayed-tool-call.ts";
import { PathStepHeader } from "./path-step-header.tsx";
import { RawResult } from "./raw-result.tsx";
import { useVerboseOr, WorkspaceRootContext } from "./step-contexts.ts";
import { StepsWithImages } from "./steps-with-images.tsx";
import { asRecord, asString, toolResultPlainText } from "./tool-call-input.ts";

/**
 * The path line takes file_path from the input of these calls and shows it in place of target.
 */
const fileTools = new Set(["Read", "SaveImage", "SaveVideo", "SaveAudio"]);

interface Props {
  readonly step: ToolStep;
  /** What it opens to, instead of the raw result. */
  readonly detail?: ReactNode;
}

/** A step that needs no rendering of its own: its line, and what the tool answered. */
export function GenericToolStep({ step, detail }: Props) {
  const { call, result, running } = step;
  const root = useContext(WorkspaceRootContext);
  const [open, setOpen] = useState(useVerboseOr(false));
  const toggle = () => setOpen(!open);
  // Null tells a call without a result from one that answered with empty text.
  const text = result ? toolResultPlainText(result) : null;
  // Only the wording sees the renamed call; the header is chosen below by the original name, so a
  // folder listed through Read still gets the path line.
  const { verb, target, meta } = describeToolStep(displayedToolCall(step), text, root);
  const extras = (
    <>
      {meta && <span className="shrink-0 text-muted">{meta}</span>}
      {result?.isError && <span className="text-danger-text">Failed</span>}
    </>
  );
  return (
    <div>
      <StepsWithImages steps={[step]}>
        {fileTools.has(call.name) ? (
          <PathStepHeader
            open={open}
            onToggle={toggle}
            running={running}
            verb={verb}
            path={asString(asRecord(call.input).file_path)}
          >
            {extras}
          </PathStepHeader>
        ) : (
          <DisclosureButton open={open} onToggle={toggle}>
            {running && <ThinkingDots />}
            <span className="truncate">
              {verb}
              {target && <span className="text-primary"> {target}</span>}
            </span>
            {extras}
          </DisclosureButton>
        )}
      </StepsWithImages>
      {open && <div className="mt-2">{detail ?? <RawResult step={step} />}</div>}
    </div>
  );
}
