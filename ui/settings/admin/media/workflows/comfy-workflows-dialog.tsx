/*
 * Switches one dialog between a list of workflows with an importer below it and the mapping form
 * for a single workflow. Picking a row and importing both just set the workflow to map; nothing is
 * stored until the form is saved. Saving and removing both send the provider's whole list of
 * workflows, built from the one in props.
 */
import type { ImageProviderConfig, ImageWorkflow } from "@velmora/protocol/images";
import { useState } from "react";
import { rpcClient } from "../../../../client/rpc-client.ts";
import { Dialog, DialogRoot } from "../../../../kit/dialog.tsx";
import { WorkflowImport } from "./workflow-import.tsx";
import { WorkflowMappingForm } from "./workflow-mapping-form.tsx";
import { WorkflowRow } from "./workflow-row.tsx";

interface ComfyWorkflowsDialogProps {
  provider: ImageProviderConfig;
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

/** An admin's own workflows on a ComfyUI server, each of which is an image model. */
export function ComfyWorkflowsDialog(props: ComfyWorkflowsDialogProps) {
  const { provider, open, onOpenChange } = props;
  // Undefined shows the list. It may hold a freshly imported workflow that the provider's list
  // doesn't contain yet.
  const [mapped, setMapped] = useState<ImageWorkflow>();
  const workflows = provider.workflows ?? [];
  /** Without a word of the key, the server keeps it. */
  const store = async (next: ImageWorkflow[]) => {
    // Taken out by destructuring so that the rest can be sent as it is; apiKey is unused on
    // purpose.
    const { apiKey, ...config } = provider;
    // The list given here takes the place of the old one, so callers pass every workflow that
    // should remain. A saved mapping is filtered out by id and appended, which covers new and
    // edited ones alike and moves an edited one to the end.
    await rpcClient.call("imageProviders.save", { ...config, workflows: next });
  };
  // Closing drops the mapping in progress, so the dialog opens on the list next time.
  const setOpen = (next: boolean) => {
    onOpenChange(next);
    if (!next) setMapped(undefined);
  };

  return (
    <DialogRoot open={open} onOpenChange={setOpen}>
      <Dialog
        width={560}
        title={mapped ? `Map ${mapped.name}` : "Workflows"}
        description={
          mapped
            ? "Which inputs Velmora fills in for each image. Anything left as it is keeps the value in the workflow."
            : `Your own workflows on ${provider.name}. Each one shows up as an image model.`
        }
      >
        {mapped ? (
          <WorkflowMappingForm
            key={mapped.id}
            workflow={mapped}
            onSave={(next) => store([...workflows.filter(({ id }) => id !== next.id), next])}
            onDone={() => setMapped(undefined)}
          />
        ) : (
          <div className="flex flex-col gap-5">
            {workflows.length > 0 && (
              <div>
                {workflows.map((workflow) => (
                  <WorkflowRow
                    key={workflow.id}
                    workflow={workflow}
                    onEdit={() => setMapped(workflow)}
                    onRemove={() => store(workflows.filter(({ id }) => id !== workflow.id))}
                  />
                ))}
              </div>
            )}
            <WorkflowImport providerId={provider.id} onRead={setMapped} />
          </div>
        )}
      </Dialog>
    </DialogRoot>
  );
}
