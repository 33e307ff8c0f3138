/*
 * Shows a guest which model answers their messages and lets them change it. The current choice is
 * read from their entry in `coop.people` together with the session's settings. A pick goes through
 * `coopActions`, which puts the answered state into the cache; the menu holds no choice of its
 * own, so a failed call leaves the shown one as it was.
 */
import { ChevronDown } from "lucide-react";
import { modelCapabilityText } from "../../client/model-capability-text.ts";
import { useModels } from "../../client/model-queries.ts";
import { Button } from "../../kit/button.tsx";
import {
  MenuContent,
  MenuGroup,
  MenuGroupLabel,
  MenuRadioGroup,
  MenuRadioItem,
  MenuRoot,
  MenuSeparator,
  MenuTrigger,
} from "../../kit/menu.tsx";
import { isSelectableModel } from "./answer-with-groups.ts";
import { coopActions } from "./coop-actions.ts";
import { possessive, sharedUseText } from "./coop-texts.ts";
import type { CoopView } from "./coop-view.ts";
import { reportCoopError } from "./report-coop-error.ts";

export interface AnswerWithMenuProps {
  coop: CoopView;
  open?: boolean;
  onOpenChange?: (open: boolean) => void;
}

/** A guest's choice of whose model answers them, in place of the model picker. */
export function AnswerWithMenu({ coop, open, onOpenChange }: AnswerWithMenuProps) {
  const { data: models = [] } = useModels();
  const { sessionId, state, hostName } = coop;
  const me = coop.people.find(({ id }) => id === coop.me);
  // Everything below reads the settings and the guest's own entry, so nothing is drawn until both
  // are there.
  if (!sessionId || !state || !me) return null;

  // Without `allowGuestModels` the guest's own models stay listed but disabled, except the one in
  // use.
  const { shareModels, allowGuestModels } = state.settings;
  const hostLabel = `${possessive(hostName)} models`;
  // Choosing the host's models counts only while the host shares them. Once sharing stops, the
  // menu falls back to `me.model`, or to "Choose a model" if that isn't found.
  const usesHost = me.models === "host" && shareModels;
  // Searched in the whole list, not just the selectable models, so a chosen model that has since
  // been hidden still gives the button its name.
  const own = usesHost ? undefined : models.find(({ ref }) => ref === me.model);
  const chosen = usesHost ? hostLabel : own?.displayName;
  const choose = (value: string) => {
    const { models: setModels } = coopActions(sessionId);
    // "host" is a radio value of its own and sends no model; any other value is the ref of one of
    // the guest's models.
    const call = value === "host" ? setModels("host", null) : setModels("own", value);
    call.catch((error) => reportCoopError(sessionId, error));
  };

  return (
    <MenuRoot {...(open !== undefined && { open })} {...(onOpenChange && { onOpenChange })}>
      <MenuTrigger
        render={
          <Button
            variant="ghost"
            size="sm"
            trailingIcon={ChevronDown}
            aria-label={`Answer my messages with: ${chosen ?? "no model chosen"}`}
          />
        }
      >
        {chosen ?? "Choose a model"}
      </MenuTrigger>
      <MenuContent align="end" className="w-[295px]">
        <MenuRadioGroup value={usesHost ? "host" : (own?.ref ?? "")} onValueChange={choose}>
          {shareModels && (
            <>
              <MenuGroup>
                <MenuGroupLabel>{hostLabel}</MenuGroupLabel>
                <MenuRadioItem
                  value="host"
                  description={
                    sharedUseText(state) ?? `The session’s model. ${hostName} pays for it.`
                  }
                >
                  {hostLabel}
                </MenuRadioItem>
              </MenuGroup>
              <MenuSeparator />
            </>
          )}
          <MenuGroup>
            <MenuGroupLabel>Your models</MenuGroupLabel>
            {models.filter(isSelectableModel).map((model) => (
              <MenuRadioItem
                key={model.ref}
                value={model.ref}
                disabled={!allowGuestModels && model.ref !== own?.ref}
                description={
                  allowGuestModels
                    ? modelCapabilityText(model)
                    : `${hostName} hasn’t agreed to guests’ own models`
                }
              >
                {model.displayName}
              </MenuRadioItem>
            ))}
          </MenuGroup>
        </MenuRadioGroup>
      </MenuContent>
    </MenuRoot>
  );
}
