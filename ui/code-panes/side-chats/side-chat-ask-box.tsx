/*
 * Shows an invitation to ask and a composer whose question goes to `onAsk`. The composer is only
 * hidden by a class and stays mounted, so its handle still works when the answer arrives. No
 * message is streaming here, since the conversation begins only once the question is taken.
 */
import { MessageCircleQuestion } from "lucide-react";
import { useRef } from "react";
import { useModels } from "../../client/model-queries.ts";
import { useAttachments } from "../../client/use-attachments.ts";
import { MessageComposer } from "../../composer/message-composer.tsx";
import type { ComposerHandle } from "../../conversation/outbox/composer-handle.ts";
import { classNames } from "../../kit/class-names.ts";
import { EmptyState } from "../../kit/empty-state.tsx";

export interface SideChatAskBoxProps {
  hidden: boolean;
  autoFocus: boolean;
  /** Answers whether the question was taken. */
  onAsk: (question: string) => Promise<boolean>;
}

/** Where the first side chat begins. */
export function SideChatAskBox({ hidden, autoFocus, onAsk }: SideChatAskBoxProps) {
  const composer = useRef<ComposerHandle>(null);
  const attachments = useAttachments(null);
  // Until the models have loaded the list is empty, and the composer gets no model.
  const { data: models = [] } = useModels();
  return (
    <div className={classNames("flex min-h-0 flex-1 flex-col", hidden && "hidden")}>
      <EmptyState
        className="m-auto"
        icon={MessageCircleQuestion}
        title="Ask a side question"
        description="It reads this session and its folder and answers here, without interrupting it."
      />
      <div className="mx-auto w-full max-w-[calc(var(--vm-transcript-max)+24px)] p-3">
        <MessageComposer
          ref={composer}
          variant="reply"
          compact
          autoFocus={autoFocus}
          placeholder="Ask a side question"
          model={models[0]}
          streaming={false}
          attachments={attachments}
          onSubmit={async (question) => {
            // A question that wasn't taken goes back into the composer, so the person can send it
            // again. After a success this box may already be gone, and its handle with it.
            if (!(await onAsk(question))) composer.current?.append(question);
          }}
        />
      </div>
    </div>
  );
}
