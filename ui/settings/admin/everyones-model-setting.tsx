import { isMissingModelRef } from "../../client/is-missing-model-ref.ts";
import { DefaultModelSelect, type OfferedModel } from "../default-model-select.tsx";
import { SettingRow } from "../setting-row.tsx";
import { useServerSetting } from "../use-server-setting.ts";

interface EveryonesModelSettingProps {
  /** Of the row, and with its dots the place in the settings. */
  id: string;
  unsetLabel: string;
  /** Said when the chosen model isn't offered any more. */
  goneText?: string;
  /** Undefined until they are known: before that, none can be said to be gone. */
  models: readonly OfferedModel[] | undefined;
  providerNames: ReadonlyMap<string, string>;
}

/** The model that everybody gets for something, unless they choose their own. */
export function EveryonesModelSetting(props: EveryonesModelSettingProps) {
  const { id, unsetLabel, goneText, models, providerNames } = props;
  const setting = useServerSetting<string>(id.split("."));
  const isGone = models !== undefined && isMissingModelRef(setting.value, models);
  return (
    <SettingRow id={id} setting={setting} {...(isGone && goneText && { error: goneText })}>
      {(label) => (
        <DefaultModelSelect
          label={label}
          setting={setting}
          unsetLabel={unsetLabel}
          models={models ?? []}
          providerNames={providerNames}
        />
      )}
    </SettingRow>
  );
}
