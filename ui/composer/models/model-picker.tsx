/*
 * Shows a button that opens a menu of models, grouped as `useModelGroups` returns them.
 * `ModelPicker` holds the trigger and passes its props on to `ModelChoices`, which fills the
 * opened menu and translates between a null value and the automatic entry. When there are no
 * groups, `NoModels` offers admins a way to the provider settings and tells others to ask one.
 */
import { ChevronDown } from "lucide-react";
import { Fragment } from "react";
import { useAccount } from "../../client/account-queries.ts";
import { modelCapabilityText } from "../../client/model-capability-text.ts";
import { type ModelGroup, useModelGroups } from "../../client/model-groups.ts";
import { useOpenSettings } from "../../client/settings-address.ts";
import { Button } from "../../kit/button.tsx";
import {
  MenuContent,
  MenuGroup,
  MenuGroupLabel,
  MenuItem,
  MenuRadioGroup,
  MenuRadioItem,
  MenuRoot,
  MenuSeparator,
  MenuTrigger,
} from "../../kit/menu.tsx";

/**
 * Stands in for null, since the radio items here use strings as values. A model whose ref was this
 * very word would be reported as null.
 */
const AUTOMATIC_MODEL_VALUE = "default";

export interface ModelPickerProps {
  /** A model's ref; null stands for the automatic choice. */
  value: string | null;
  /** What the button says. */
  label: string;
  /**
   * Gets null only when the automatic entry is picked, so it can't happen where `automatic` isn't
   * given.
   */
  onChange: (ref: string | null) => void;
  /**
   * The automatic entry is shown only if this is given. Without it, a null value leaves no item
   * checked.
   */
  automatic?: { readonly label: string; readonly description: string };
  "aria-label"?: string;
  disabled?: boolean;
  align?: "start" | "end";
  /**
   * Leave it out to let the menu manage its own opening; the prop is then not handed on at all.
   */
  open?: boolean;
  onOpenChange?: (open: boolean) => void;
}

export function ModelPicker(props: ModelPickerProps) {
  const { value, label, open, onOpenChange } = props;
  const groups = useModelGroups(value);
  return (
    <MenuRoot {...(open !== undefined && { open })} {...(onOpenChange && { onOpenChange })}>
      <MenuTrigger
        render={
          <Button
            variant="ghost"
            size="sm"
            trailingIcon={ChevronDown}
            aria-label={props["aria-label"]}
            disabled={props.disabled}
            className="min-w-0 shrink"
          />
        }
      >
        <span className="truncate">{label}</span>
      </MenuTrigger>
      <MenuContent align={props.align ?? "end"} className="w-[295px]">
        <ModelChoices {...props} groups={groups} />
      </MenuContent>
    </MenuRoot>
  );
}

/** A part of its own, so that hundreds of models cost nothing until the list opens. */
function ModelChoices({
  value,
  onChange,
  automatic,
  groups,
}: Pick<ModelPickerProps, "value" | "onChange" | "automatic"> & { groups: ModelGroup[] }) {
  // A single connected group gets no heading, since there is nothing to tell apart, but an offline
  // one is labelled even when alone. A model that isn't available is disabled unless it is the
  // current value, so the present choice doesn't look barred. `available` has to be exactly false
  // for that; undefined counts as available.
  return (
    <>
      <MenuRadioGroup
        value={value ?? AUTOMATIC_MODEL_VALUE}
        onValueChange={(ref) => onChange(ref === AUTOMATIC_MODEL_VALUE ? null : ref)}
      >
        {automatic && (
          <MenuRadioItem value={AUTOMATIC_MODEL_VALUE} description={automatic.description}>
            {automatic.label}
          </MenuRadioItem>
        )}
        {automatic && groups.length > 0 && <MenuSeparator />}
        {groups.map((group, index) => (
          <Fragment key={group.id}>
            {index > 0 && <MenuSeparator />}
            <MenuGroup>
              {(groups.length > 1 || group.offline) && (
                <MenuGroupLabel>
                  {group.label}
                  {group.offline && " · Not connected"}
                </MenuGroupLabel>
              )}
              {group.models.map((model) => (
                <MenuRadioItem
                  key={model.ref}
                  value={model.ref}
                  description={modelCapabilityText(model)}
                  disabled={model.available === false && model.ref !== value}
                >
                  {model.displayName}
                </MenuRadioItem>
              ))}
            </MenuGroup>
          </Fragment>
        ))}
      </MenuRadioGroup>
      {!groups.length && <NoModels />}
    </>
  );
}

function NoModels() {
  const { account } = useAccount();
  const openSettings = useOpenSettings();
  // An account that hasn't loaded yet has no role, so it gets the text for non-admins until then.
  if (account?.role !== "admin")
    return (
      <MenuItem disabled description="Ask an admin to connect a provider.">
        No models available
      </MenuItem>
    );
  return (
    <MenuItem
      description="Connect Ollama, llama.cpp, Anthropic, OpenAI or any compatible endpoint"
      onClick={() => openSettings("providers")}
    >
      Add a provider
    </MenuItem>
  );
}
