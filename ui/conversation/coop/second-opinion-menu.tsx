/*
 * Lets a person pick a model from grouped choices and asks for a second answer to a message from
 * it. The groups depend on the co-op view, and the result of the call isn't used here; only a
 * failure is handled, by `reportCoopError`.
 */
import { UsersRound } from "lucide-react";
import { rpcClient } from "../../client/rpc-client.ts";
import { IconButton } from "../../kit/icon-button.tsx";
import { MenuContent, MenuRoot, MenuTrigger } from "../../kit/menu.tsx";
import { AnswerWithGroupItems } from "./answer-with-group-items.tsx";
import { useAnswerWithGroups } from "./answer-with-groups.ts";
import { useCoop } from "./coop-context.ts";
import { reportCoopError } from "./report-coop-error.ts";

/** Has another model answer the same question, as a version beside the first. */
export function SecondOpinionMenu({
  sessionId,
  messageId,
}: {
  sessionId: string;
  messageId: string;
}) {
  const groups = useAnswerWithGroups(useCoop());
  // Groups can exist without models, so their number alone doesn't tell whether the menu would
  // have something to pick.
  if (!groups.some(({ models }) => models.length)) return null;
  const ask = (model: string) =>
    rpcClient
      .call("chat.secondOpinion", { sessionId, messageId, model })
      .catch((error) => reportCoopError(sessionId, error));
  return (
    <MenuRoot>
      <MenuTrigger render={<IconButton size="xs" icon={UsersRound} label="Second opinion" />} />
      <MenuContent className="w-[295px]">
        <AnswerWithGroupItems groups={groups} onPick={ask} />
      </MenuContent>
    </MenuRoot>
  );
}
