/*
 * Chooses which decision model is asked: an automatic pick, one of the models offered, or one
 * named by hand. The stored setting is compared with the sources in the server's status, which
 * tells a valid choice from one that is no longer offered. Without any sources the select gives
 * way to advice on how to get one. The dialog for naming a model is shared by both layouts.
 */
import type { DecisionStatus } from "@velmora/protocol/decisions";
import { useDialogState } from "../../../client/use-dialog-state.ts";
import { Button } from "../../../kit/button.tsx";
import { Select } from "../../../kit/select.tsx";
import { SettingRow } from "../../setting-row.tsx";
import { useServerSetting } from "../../use-server-setting.ts";
import { ProviderModelDialog } from "./provider-model-dialog.tsx";

/**
 * These two are values of the select and are not stored: the first clears the setting, the second
 * opens a dialog. An id of a source must differ from both, or choosing it would do that instead.
 */
const automatic = "auto";
const named = "named";

/** The decision model that everything here asks. */
export function DecisionSourceSetting({ status }: { status: DecisionStatus }) {
  // `source` is the model in use, if there is one, and `sources` are those on offer. `providers`
  // may be missing, which counts as none.
  const { source, sources, providers = [] } = status;
  const setting = useServerSetting<string>(["decisions", "source"]);
  const { key, show, ...dialog } = useDialogState();
  const canName = providers.length > 0;
  const isOffered = sources.some(({ id }) => id === setting.value);
  // Needs a stored choice that isn't on offer. With sources `a` and `b`, a stored `c` is stale,
  // `b` isn't, and no value at all isn't either, as that is the automatic choice. For `c` the
  // select falls back to "Automatic", next to the error.
  const isStale = Boolean(setting.value) && !isOffered;

  // Opening the dialog leaves the setting alone, so cancelling keeps the earlier choice, and the
  // select goes on showing it.
  const choose = (choice: string) => {
    if (choice === named) show();
    else if (choice === automatic) setting.clear();
    else setting.set(choice);
  };
  // Saves the name through the same setting as the select. The new `key` gives the dialog empty
  // fields at each opening.
  const nameDialog = (
    <ProviderModelDialog key={key} {...dialog} providers={providers} onUse={setting.set} />
  );

  // Comes after the hooks, which must run in the same order whether or not there are sources.
  // There is no select here, so the row gets just the setting's error, and naming a model has its
  // own button.
  if (sources.length === 0)
    return (
      <SettingRow
        id="decisions.source"
        error={setting.error}
        detail={
          <>
            <p className="mt-1 text-sm text-muted">
              None found yet. Pull <code>nimble</code> or <code>tev1</code> into Ollama 0.35 or
              later, load a decision model in LM Studio, or add a service below.
              {canName && " Or name a decision model of a provider set up already."}
            </p>
            <Problems of={status} />
          </>
        }
      >
        {canName && (
          <Button size="sm" onClick={show}>
            Name a model…
          </Button>
        )}
        {nameDialog}
      </SettingRow>
    );

  // The message about a stale choice is added only when it applies; otherwise no `error` is passed
  // beside the setting. The line about the automatic choice shows both for a stale value and for
  // none.
  return (
    <SettingRow
      id="decisions.source"
      setting={setting}
      {...(isStale && {
        error:
          "The model chosen is no longer offered: Velmora uses the automatic choice until you choose another.",
      })}
      detail={
        <>
          {!isOffered && (
            <p className="mt-1 text-sm text-secondary">
              {source
                ? `Automatic: ${source.label} on ${source.provider}.`
                : "Automatic picks no paid model by itself: choose one to use it."}
            </p>
          )}
          <Problems of={status} />
        </>
      }
    >
      {(label) => (
        <>
          <Select
            {...label}
            variant="field"
            options={[
              { value: automatic, label: "Automatic" },
              ...sources.map(({ id, label, provider }) => ({
                value: id,
                label: `${label} · ${provider}`,
              })),
              ...(canName ? [{ value: named, label: "A model of a provider…" }] : []),
            ]}
            renderOption={({ value, label }) => {
              const model = sources.find(({ id }) => id === value);
              // "Automatic" and the entry for naming a model aren't sources, so they keep their
              // plain label. A source also tells whether it is local or paid, which its label in
              // `options` leaves out.
              if (!model) return label;
              return (
                <>
                  {model.label}{" "}
                  <span className="text-muted">
                    {`· ${model.provider} · ${model.local ? "local" : "paid"}`}
                  </span>
                </>
              );
            }}
            value={(isOffered && setting.value) || automatic}
            onValueChange={choose}
            className="max-w-full"
          />
          {nameDialog}
        </>
      )}
    </SettingRow>
  );
}

/**
 * A provider that couldn't be asked is reported beside the models that were found, and hides none
 * of them. The provider serves as the key, so it should appear once in the list.
 */
function Problems({ of: { problems = [] } }: { of: DecisionStatus }) {
  return problems.map(({ provider, error }) => (
    <p key={provider} className="mt-1 text-sm wrap-anywhere text-warning-text">
      {`Couldn’t ask ${provider}: ${error}`}
    </p>
  ));
}
