/*
 * Shows the recipient, the message and, once there is a result, how the sending went. Title and id
 * come from the answer; while that can't be read, the address from the call's input takes their
 * place.
 */
import { parseSendMessageResult } from "@velmora/protocol/tool-texts";
import { classNames } from "../../kit/class-names.ts";
import type { ToolStep } from "../transcript-types.ts";
import { asRecord, asString, toolResultPlainText } from "./tool-call-input.ts";

/** What the agent wrote to another session, and how it was delivered. */
export function SentMessageDetail({ step, className }: { step: ToolStep; className?: string }) {
  const { call, result } = step;
  const { to, message } = asRecord(call.input);
  const text = toolResultPlainText(result);
  // When the answer doesn't parse, the last line shows its whole text instead of a status, which
  // keeps an error message readable.
  const sent = parseSendMessageResult(text);
  return (
    <div className={classNames("rounded-lg border border-border px-3 py-2 text-base", className)}>
      <p className="text-muted">
        To {sent && <span className="text-primary">{sent.title} </span>}
        <code className="font-mono text-sm break-all">{sent?.id ?? asString(to)}</code>
      </p>
      <p className="mt-1.5 wrap-anywhere whitespace-pre-wrap select-text">{asString(message)}</p>
      {result && (
        <p className={classNames("mt-1.5 text-muted", result.isError && "text-danger-text")}>
          {sent?.status ?? text}
        </p>
      )}
    </div>
  );
}
