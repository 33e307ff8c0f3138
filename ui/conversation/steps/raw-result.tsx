import { classNames } from "../../kit/class-names.ts";
import type { ToolStep } from "../transcript-types.ts";
import { rawBlockClass } from "./raw-block-class.ts";
import { toolResultPlainText } from "./tool-call-input.ts";

/** A call's answer as it is, or what it was given while there is none. */
export function RawResult({ step: { call, result } }: { step: ToolStep }) {
  return (
    <pre className={classNames(rawBlockClass, result?.isError && "text-danger-text")}>
      {result ? toolResultPlainText(result) : JSON.stringify(call.input, null, 2)}
    </pre>
  );
}
