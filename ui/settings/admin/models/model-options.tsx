/*
 * The options menu of one model: edit its overrides, calculate its context, probe its tool
 * calling, or remove it if it was added by hand. Editing is left to the parent through `onEdit`;
 * the other actions call the server from here and the first two of those answer in a toast.
 */
import type { ModelInfo } from "@velmora/protocol/models";
import { Calculator, SlidersHorizontal, Trash2, Wrench } from "lucide-react";
import { toast } from "sonner";
import { describeError } from "../../../client/describe-error.ts";
import { queryClient } from "../../../client/query-client.ts";
import { queryKeys } from "../../../client/query-keys.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { MenuItem, MenuSeparator } from "../../../kit/menu.tsx";
import { OptionsMenu } from "../../../kit/options-menu.tsx";
import { writeSetting } from "../../write-setting.ts";
import { calculateContext } from "./calculate-context.ts";

interface ModelOptionsProps {
  model: ModelInfo;
  name: string;
  providerName: string;
  hasBudget: boolean;
  onEdit: () => void;
}

export function ModelOptions(props: ModelOptionsProps) {
  const { model, name, providerName, hasBudget, onEdit } = props;

  const calculate = () => {
    // Without a budget there is nothing to fit the context into, so the server isn't asked and the
    // toast says where to set one.
    if (hasBudget) calculateContext(model, name);
    else
      toast.info(`No memory budget for ${providerName}`, {
        description:
          "Set one in Settings › Admin › Providers and Velmora calculates the context of its models.",
      });
  };
  const probeTools = () =>
    toast.promise(rpcClient.call("models.probeTools", { ref: model.ref }), {
      loading: `Testing tool calling on ${name}…`,
      // Whatever the probe found, the server's own sentence is shown; only a failed call reaches
      // `error`.
      success: ({ detail }) => detail,
      error: (error) => describeError(error).message,
    });
  const remove = async () => {
    // The path ends at the model's ref and so addresses its whole entry, not one field. The write
    // is awaited because a list read before it could still hold the model.
    await writeSetting(["models", "overrides", model.ref], undefined);
    await queryClient.invalidateQueries({ queryKey: queryKeys.models });
  };

  return (
    <OptionsMenu label={`${name} options`}>
      <MenuItem icon={SlidersHorizontal} onClick={onEdit}>
        Edit overrides…
      </MenuItem>
      <MenuItem icon={Calculator} onClick={calculate}>
        Calculate context
      </MenuItem>
      <MenuItem icon={Wrench} onClick={probeTools}>
        Probe tool calling
      </MenuItem>
      {model.manual && (
        <>
          <MenuSeparator />
          <MenuItem icon={Trash2} danger onClick={remove}>
            Remove
          </MenuItem>
        </>
      )}
    </OptionsMenu>
  );
}
