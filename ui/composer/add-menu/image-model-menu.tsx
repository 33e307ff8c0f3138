/*
 * Lets a person pick the image model for a conversation, or leave it to the default. The models
 * come filtered from useChatImageModels and are grouped by provider. The menu needs a string for
 * each radio item, so "no choice" travels as a fixed value inside and as null outside.
 */
import { Image } from "lucide-react";
import { Fragment } from "react";
import { groupModelsByProvider } from "../../client/model-groups.ts";
import { useSettings } from "../../client/settings-queries.ts";
import {
  MenuGroup,
  MenuGroupLabel,
  MenuRadioGroup,
  MenuRadioItem,
  MenuSeparator,
} from "../../kit/menu.tsx";
import { Submenu } from "../../kit/submenu.tsx";
import type { ImageModelChoice } from "./add-menu-choices.ts";
import { useChatImageModels } from "./use-chat-image-models.ts";

/**
 * Must differ from every model ref, or picking that model would be reported as null.
 */
const defaultValue = "default";

export function ImageModelMenu({ ref: chosen, onChange }: ImageModelChoice) {
  const { visible, usual } = useChatImageModels();
  const { settings } = useSettings();
  // Provider names come from the settings; until those load, the lookup gives undefined.
  const groups = groupModelsByProvider(
    visible,
    (id) => settings?.imageProviders.find((provider) => provider.id === id)?.name,
  );
  // A chosen model that is hidden or gone shows as Default, though the stored choice isn't changed
  // by that.
  const isListed = visible.some((model) => model.ref === chosen);
  // Provider labels appear only with two or more groups. A model that isn't available stays listed
  // but disabled, with its computer named as the reason.
  return (
    <Submenu label="Image model" icon={Image}>
      <MenuRadioGroup
        value={isListed ? chosen : defaultValue}
        onValueChange={(value) => onChange(value === defaultValue ? null : value)}
      >
        <MenuRadioItem value={defaultValue} description={usual?.displayName}>
          Default
        </MenuRadioItem>
        {groups.map(({ id, label, models }) => (
          <Fragment key={id}>
            <MenuSeparator />
            <MenuGroup>
              {groups.length > 1 && <MenuGroupLabel>{label}</MenuGroupLabel>}
              {models.map((model) => (
                <MenuRadioItem
                  key={model.ref}
                  value={model.ref}
                  disabled={model.available === false}
                  description={
                    model.available === false
                      ? `${model.personal?.deviceName || "Its computer"} isn’t connected`
                      : model.description
                  }
                >
                  {model.displayName}
                </MenuRadioItem>
              ))}
            </MenuGroup>
          </Fragment>
        ))}
      </MenuRadioGroup>
    </Submenu>
  );
}
