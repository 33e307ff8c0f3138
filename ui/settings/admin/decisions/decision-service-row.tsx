/*
 * Shows one configured decision service with a menu to test, edit or remove it. Testing and
 * removing are calls to the server made from here, while editing is handed to the parent through
 * `onEdit`. The result of a test stays in the row's own state and is shown under the details; a
 * removal goes through the query cache, from which the surrounding list is drawn again.
 */
import type { DecisionServiceConfig, DecisionServiceTest } from "@velmora/protocol/decisions";
import { Cloud, Pencil, RefreshCw, Server, Trash2 } from "lucide-react";
import { useState } from "react";
import { queryClient } from "../../../client/query-client.ts";
import { queryKeys } from "../../../client/query-keys.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { useActionError } from "../../../client/use-action-error.ts";
import { Badge } from "../../../kit/badge.tsx";
import { classNames } from "../../../kit/class-names.ts";
import { ConfirmDialog } from "../../../kit/confirm-dialog.tsx";
import { IconTile, SETTING_LIST_ROW_CLASS } from "../../../kit/icon-tile.tsx";
import { MenuItem, MenuSeparator } from "../../../kit/menu.tsx";
import { OptionsMenu } from "../../../kit/options-menu.tsx";
import { withoutScheme } from "../../servers/without-scheme.ts";
import { type Trial, useTrial } from "../use-trial.ts";
import { CUSTOM_SERVICE, presetFor, serviceDraft, serviceFormFromConfig } from "./service-form.ts";
import { serviceTestText } from "./service-test-text.ts";

interface DecisionServiceRowProps {
  config: DecisionServiceConfig;
  /**
   * A hint at the stored key, not the key itself. Without one, the part about the key is filtered
   * out of the line of details.
   */
  keyHint?: string;
  onEdit: () => void;
}

export function DecisionServiceRow({ config, keyHint, onEdit }: DecisionServiceRowProps) {
  // `models` may be missing or empty, and both read as "Lists its own models". With two entries,
  // their names are joined by a comma instead.
  const { id, name, baseUrl, models, enabled } = config;
  const [removing, setRemoving] = useState(false);
  const { run } = useActionError({ toast: true });
  const service = useTrial<DecisionServiceTest>();
  // Gives the icon, and a badge with the preset's name when the service has been given a different
  // one.
  const preset = presetFor(config);

  const test = () => {
    // Goes from config to form to draft, starting from the same form values that the edit dialog
    // opens with. The saved config goes along as the second argument, so the test is about the
    // service as saved, not about edits in an open dialog.
    const draft = serviceDraft(serviceFormFromConfig(config), config);
    service.run(() => rpcClient.call("decisions.testService", draft));
  };
  // Runs once the removal is confirmed. The steps after the call are reached only if it succeeds,
  // so a failed removal leaves the caches and the row as they were.
  const remove = () =>
    run(async () => {
      const status = await rpcClient.call("decisions.removeService", { id });
      queryClient.setQueryData(queryKeys.decisions, status);
      // The returned status doesn't cover these two: the rows are drawn from the settings and the
      // key hints from the secrets. Without this the removed service could stay in the list. The
      // fetches aren't waited for.
      for (const queryKey of [queryKeys.settings, queryKeys.secrets])
        queryClient.invalidateQueries({ queryKey });
    });

  return (
    <div className={SETTING_LIST_ROW_CLASS}>
      <IconTile icon={preset.key === CUSTOM_SERVICE ? Server : Cloud} />
      <div className={classNames("min-w-0 flex-1", !enabled && "opacity-60")}>
        <div className="flex min-w-0 items-center gap-2">
          <span className="truncate font-name">{name}</span>
          {preset.name !== name && <Badge>{preset.name}</Badge>}
        </div>
        <p className="text-sm wrap-anywhere text-muted">
          {[
            withoutScheme(baseUrl),
            models?.length ? models.join(", ") : "Lists its own models",
            keyHint && `Key ${keyHint}`,
          ]
            .filter(Boolean)
            .join(" · ")}
        </p>
        <TestLine trial={service.trial} />
      </div>
      <OptionsMenu label={`${name} options`}>
        <MenuItem icon={RefreshCw} onClick={test}>
          Test
        </MenuItem>
        <MenuItem icon={Pencil} onClick={onEdit}>
          Edit
        </MenuItem>
        <MenuSeparator />
        <MenuItem icon={Trash2} danger onClick={() => setRemoving(true)}>
          Remove
        </MenuItem>
      </OptionsMenu>
      <ConfirmDialog
        open={removing}
        onOpenChange={setRemoving}
        title={`Remove ${name}?`}
        description="Its decision models are no longer offered here. If Velmora was using one, it goes back to the automatic choice."
        confirmLabel="Remove"
        onConfirm={remove}
      />
    </div>
  );
}

/**
 * The paragraph is rendered even before the first test, when it is empty and hidden by
 * `empty:hidden`. At most one of the three texts is present at a time, as each belongs to a
 * different phase.
 */
function TestLine({ trial }: { trial: Trial<DecisionServiceTest> }) {
  // A finished trial isn't yet a good one: "done" means that the call returned, and `ok` tells how
  // the service did. So there are two ways to the danger colour, a call that failed and a result
  // that isn't ok.
  const isGood = trial.phase === "done" && trial.result.ok;
  return (
    <p
      aria-live="polite"
      className={classNames(
        "text-sm wrap-anywhere empty:hidden",
        trial.phase === "running"
          ? "text-muted"
          : isGood
            ? "text-success-text"
            : "text-danger-text",
      )}
    >
      {trial.phase === "running" && "Testing…"}
      {trial.phase === "failed" && trial.message}
      {trial.phase === "done" && serviceTestText(trial.result)}
    </p>
  );
}
