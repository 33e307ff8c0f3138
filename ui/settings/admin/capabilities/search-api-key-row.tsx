/*
 * Takes a search provider's key and saves it in two steps: the key itself goes to the secrets over
 * RPC, then the setting gets a reference to that secret. The row reads both back to decide whether
 * to show a masked key. The typed text lives in local state until the save succeeds.
 */
import { searchKeySecret } from "@velmora/protocol/search-key";
import { type FormEvent, useState } from "react";
import { queryClient } from "../../../client/query-client.ts";
import { queryKeys } from "../../../client/query-keys.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { useSecrets } from "../../../client/secret-queries.ts";
import { useActionError } from "../../../client/use-action-error.ts";
import { Button } from "../../../kit/button.tsx";
import { SecretKeyInput } from "../../secret-key-input.tsx";
import { SettingRow } from "../../setting-row.tsx";
import { useServerSetting } from "../../use-server-setting.ts";

const names = { brave: "Brave Search", tavily: "Tavily" };

/** The key goes into the store of secrets; the setting only names it there. */
export function SearchApiKeyRow({ provider }: { provider: keyof typeof names }) {
  const setting = useServerSetting<string>(["capabilities", "webSearch", "apiKey"]);
  const { data: secrets = [] } = useSecrets();
  const { error, run } = useActionError();
  const [key, setKey] = useState("");
  const [saving, setSaving] = useState(false);

  const id = searchKeySecret(provider);
  // The backslash keeps the first dollar sign literal, so an id of "abc" gives the text
  // ${secret:abc}; nothing is looked up here.
  const reference = `\${secret:${id}}`;
  // A masked key shows only if the setting points at this provider's secret. A reference to
  // another provider's secret leaves the field empty, even if this one's secret exists.
  const stored =
    setting.value === reference ? secrets.find((secret) => secret.id === id)?.masked : undefined;

  const save = async (event: FormEvent) => {
    event.preventDefault();
    const value = key.trim();
    // Enter can submit the form while the button is hidden or a save is under way, so blank text
    // and repeated submits stop here.
    if (!value || saving) return;
    setSaving(true);
    const kept = await run(() =>
      rpcClient.call("secrets.set", {
        id,
        label: `${names[provider]} API key`,
        kind: "api_key",
        value,
      }),
    );
    // The secret must be stored before the setting names it. If storing fails, the setting stays
    // as it was and the typed key remains for another try.
    if (kept) {
      await setting.set(reference);
      // Refetches the list of secrets, from which the masked form comes.
      await queryClient.invalidateQueries({ queryKey: queryKeys.secrets });
      setKey("");
    }
    setSaving(false);
  };

  return (
    <SettingRow
      id="capabilities.webSearch.apiKey"
      setting={setting}
      error={error ?? setting.error ?? undefined}
    >
      {(label) => (
        <form onSubmit={save} className="flex w-72 items-center gap-2 narrow:w-full">
          <div className="min-w-0 flex-1">
            <SecretKeyInput
              // A key that was just saved shows masked, not as a field for another one.
              key={stored}
              value={key}
              onValueChange={setKey}
              stored={stored}
              placeholder="Paste your API key"
              labelledBy={label["aria-labelledby"]}
            />
          </div>
          {key.trim() && (
            <Button type="submit" loading={saving}>
              Save
            </Button>
          )}
        </form>
      )}
    </SettingRow>
  );
}
