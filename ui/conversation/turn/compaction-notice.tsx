/*
 * Draws a one-line button that tells that the conversation was compacted, and opens the message's
 * text as markdown below it. The open state is local to the component and starts closed.
 */
import { type Message, messageText } from "@velmora/protocol/messages";
import { useState } from "react";
import { formatTokens } from "../../client/format-tokens.ts";
import { DisclosureChevron } from "../../kit/disclosure-chevron.tsx";
import { ProseMarkdown } from "../markdown/prose-markdown.tsx";
import { lineBlockAttrs } from "./block-spacing.ts";

/** Where the conversation before was summarized, with the summary. */
export function CompactionNotice({ message, noun }: { message: Message; noun: string }) {
  const [isOpen, setIsOpen] = useState(false);
  // Parts of other types become undefined and are passed over, and the last compaction notice wins
  // if there are several. When there is none, or its saved count is zero, the label leaves out the
  // token figure.
  const saved = message.parts
    .map((part) => (part.type === "context" ? part.notice : undefined))
    .findLast((notice) => notice?.kind === "compaction")?.saved;
  return (
    <div {...lineBlockAttrs}>
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
        className="flex items-center gap-1.5 rounded-sm text-muted hover:text-secondary"
      >
        Compacted {noun}
        {saved ? ` · saved ${formatTokens(saved)} tokens` : ""}
        <DisclosureChevron open={isOpen} />
      </button>
      {isOpen && (
        <div className="mt-2 border-l-2 pl-4">
          <ProseMarkdown text={messageText(message.parts)} streaming={false} />
        </div>
      )}
    </div>
  );
}
