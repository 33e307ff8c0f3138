/*
 * Shows the name of a reply's model as the trigger of a menu of models, grouped as useModelGroups
 * returns them. Choosing one calls retryWithModel, which first sets the model on the session and
 * then retries the message, so the choice also holds for later turns.
 */
import type { ModelInfo } from "@velmora/protocol/models";
import { ChevronDown } from "lucide-react";
import { Fragment } from "react";
import { modelCapabilityText } from "../../client/model-capability-text.ts";
import { useModelGroups } from "../../client/model-groups.ts";
import { Icon } from "../../kit/icon.tsx";
import {
  MenuContent,
  MenuGroup,
  MenuGroupLabel,
  MenuItem,
  MenuRoot,
  MenuSeparator,
  MenuTrigger,
} from "../../kit/menu.tsx";
import { retryWithModel } from "./reply-actions.ts";

export interface RetryWithMenuProps {
  sessionId: string;
  /**
   * The message sent along with the retry; the session id alone serves to change the model.
   */
  messageId: string;
  /** The model that wrote the reply, if it is still listed. */
  model: ModelInfo | undefined;
}

/** Names the model that answered, and lets another one try. */
export function RetryWithMenu({ sessionId, messageId, model }: RetryWithMenuProps) {
  const groups = useModelGroups();
  const name = model?.displayName;
  // With no groups there is nothing to choose, so the name stands as plain text, or nothing at all
  // if the model is unknown.
  if (!groups.length) return name ? <span className="px-1.5">{name}</span> : null;
  // A single group is headed "Retry with"; from two on, each heading adds its group's label.
  // Models marked unavailable stay visible but disabled. The reply's own model is marked "This
  // reply" and can still be chosen, which retries with the same one.
  return (
    <MenuRoot>
      <MenuTrigger
        aria-label={name ? `${name}, retry with another model` : "Retry with another model"}
        className="flex items-center gap-1 rounded-sm px-1.5 py-0.5 hover:text-secondary data-popup-open:text-secondary"
      >
        {name ?? "Retry with…"}
        <Icon icon={ChevronDown} className="size-3" />
      </MenuTrigger>
      <MenuContent className="w-[295px]">
        {groups.map((group, index) => (
          <Fragment key={group.id}>
            {index > 0 && <MenuSeparator />}
            <MenuGroup>
              <MenuGroupLabel>
                {groups.length > 1 ? `Retry with · ${group.label}` : "Retry with"}
              </MenuGroupLabel>
              {group.models.map((choice) => (
                <MenuItem
                  key={choice.ref}
                  description={modelCapabilityText(choice)}
                  disabled={choice.available === false}
                  shortcut={choice.ref === model?.ref && "This reply"}
                  onClick={() => retryWithModel(sessionId, messageId, choice.ref)}
                >
                  {choice.displayName}
                </MenuItem>
              ))}
            </MenuGroup>
          </Fragment>
        ))}
      </MenuContent>
    </MenuRoot>
  );
}
