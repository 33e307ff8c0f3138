/*
 * Collects the terms of a new share and asks the backend for a code. The whole form is one
 * ShareForm object in state; the rules for when it is complete and how it becomes a request live
 * in share-request.ts, so that they can be tested without rendering. On success the code goes up
 * through onMade, and the parent dialog then shows it in place of this form.
 */
import { PROVIDER_LABELS } from "@velmora/protocol/models";
import type { ProviderConfig } from "@velmora/protocol/settings";
import { Share2 } from "lucide-react";
import { type FormEvent, useState } from "react";
import { useModels } from "../../../../client/model-queries.ts";
import { queryClient } from "../../../../client/query-client.ts";
import { queryKeys } from "../../../../client/query-keys.ts";
import { rpcClient } from "../../../../client/rpc-client.ts";
import { useActionError } from "../../../../client/use-action-error.ts";
import { Button } from "../../../../kit/button.tsx";
import { Checkbox } from "../../../../kit/checkbox.tsx";
import { DialogClose, DialogFooter } from "../../../../kit/dialog.tsx";
import { Field } from "../../../../kit/field.tsx";
import { Notice } from "../../../../kit/notice.tsx";
import { Select } from "../../../../kit/select.tsx";
import { TextInput } from "../../../../kit/text-input.tsx";
import { ShareModels } from "./share-models.tsx";
import {
  emptyShareForm,
  isAmountValid,
  isPlan,
  isShareComplete,
  SHARE_DURATIONS,
  type ShareDuration,
  type ShareForm,
  type ShareLimit,
  shareLimitOptions,
  shareRequest,
} from "./share-request.ts";

/**
 * Texts for the amount field, keyed by the kind of limit. There is no entry for "none", so the
 * field may only be rendered for the other limits. The tokens label says thousands because
 * shareRequest multiplies the amount by 1000: 500 entered means 500,000 tokens.
 */
const amounts = {
  tokens: { label: "Thousands of tokens", placeholder: "500", note: undefined },
  spend: {
    label: "Most it may spend, in USD",
    placeholder: "5",
    note: "Counted with the prices Velmora knows for these models; models without a price are left out.",
  },
  plan: {
    label: "Stop once the plan is this many percent used",
    placeholder: "50",
    note: "Counts your own use too: at that point their requests stop, so the rest stays yours. With weekly and 5-hour windows, the fuller one counts.",
  },
};

/**
 * Object.keys keeps the order in which the entries are written, so the menu runs from one hour to
 * open-ended. The cast is needed because Object.keys is typed as returning plain strings.
 */
const durations = (Object.keys(SHARE_DURATIONS) as ShareDuration[]).map((value) => ({
  value,
  label: SHARE_DURATIONS[value].label,
}));

interface ShareFormStepProps {
  config: ProviderConfig;
  /**
   * Called once the backend has made the code, with the label added so that the next step can say
   * whom to send it to.
   */
  onMade: (made: { code: string; codeExpiresAt: number; label: string }) => void;
}

export function ShareFormStep({ config, onMade }: ShareFormStepProps) {
  const { id, type } = config;
  // Empty until the models have loaded; the form works meanwhile, since a share of all models
  // needs no list.
  const { data: models = [] } = useModels();
  const [form, setForm] = useState(emptyShareForm);
  const [isBusy, setIsBusy] = useState(false);
  const { error, run } = useActionError();
  // Merges into the form of the current render, so two calls in one event would lose the first
  // change. Fields that change together must go in one call, as allModels and models do below.
  // Going back to all models leaves the ticked ids in the form, and shareRequest ignores them
  // then.
  const set = (part: Partial<ShareForm>) => setForm({ ...form, ...part });
  // Worked out at each render from the form and the provider's type, and used both to turn the
  // button off and to guard the submit handler.
  const isComplete = isShareComplete(form, type);

  const make = async (event: FormEvent) => {
    event.preventDefault();
    // The handler checks for itself, as a submit event need not come from a click on the button,
    // and a second one during a request would make a second share.
    if (!isComplete || isBusy) return;
    setIsBusy(true);
    await run(async () => {
      const made = await rpcClient.call("shares.create", shareRequest(form, config));
      // Not awaited, so the code appears without waiting for the list of shares to be read again.
      queryClient.invalidateQueries({ queryKey: queryKeys.shares });
      // The label is trimmed as in shareRequest, so the name shown with the code matches the one
      // that was sent. It may be empty, as isShareComplete doesn't ask for it.
      onMade({ ...made, label: form.label.trim() });
    });
    setIsBusy(false);
  };

  return (
    <form noValidate onSubmit={make}>
      <div className="flex flex-col gap-4">
        <Field label="Who is it for">
          <TextInput
            autoFocus
            maxLength={100}
            placeholder="Their name"
            value={form.label}
            onChange={(event) => set({ label: event.target.value })}
          />
        </Field>
        <ShareModels
          models={models.filter(({ providerId, hidden }) => providerId === id && !hidden)}
          chosen={form.allModels ? null : form.models}
          onChange={(chosen) =>
            set(chosen ? { allModels: false, models: chosen } : { allModels: true })
          }
        />
        <div className="grid grid-cols-2 gap-3">
          <Field label="Access for">
            <Select<ShareDuration>
              aria-label="Access for"
              variant="field"
              options={durations}
              value={form.duration}
              onValueChange={(duration) => set({ duration })}
            />
          </Field>
          <Field label="Limit">
            <Select<ShareLimit>
              aria-label="Limit"
              variant="field"
              options={shareLimitOptions(type)}
              value={form.limit}
              onValueChange={(limit) => set({ limit })}
            />
          </Field>
        </div>
        {form.limit !== "none" && (
          <Field
            label={amounts[form.limit].label}
            description={amounts[form.limit].note}
            error={form.amount && !isAmountValid(form) ? amountProblem(form.limit) : undefined}
          >
            <TextInput
              inputMode="decimal"
              placeholder={amounts[form.limit].placeholder}
              value={form.amount}
              onChange={(event) => set({ amount: event.target.value })}
            />
          </Field>
        )}
        {isPlan(type) && (
          <Notice tone="warning">
            <p>
              {`${PROVIDER_LABELS[type]}’s terms make the plan yours alone. Sharing it may break them, and the provider could limit or close your account. Their requests count against your plan’s limits.`}
            </p>
            {/* biome-ignore lint/a11y/noLabelWithoutControl: the checkbox is one */}
            <label className="mt-2 flex items-center gap-2 text-primary">
              <Checkbox
                checked={form.acceptsTerms}
                onCheckedChange={(acceptsTerms) => set({ acceptsTerms })}
              />
              I understand and want to share it
            </label>
          </Notice>
        )}
        {error && (
          <p role="alert" className="text-sm text-danger-text">
            {error}
          </p>
        )}
      </div>
      <DialogFooter>
        <DialogClose render={<Button>Cancel</Button>} />
        <Button
          type="submit"
          variant="primary"
          leadingIcon={Share2}
          loading={isBusy}
          disabled={!isComplete}
        >
          Make code
        </Button>
      </DialogFooter>
    </form>
  );
}

/**
 * Worded after the bounds in isAmountValid; change the two together. Being a const below the
 * component is fine, because it is read only when the component renders, after the module has
 * loaded.
 */
const amountProblem = (limit: ShareLimit) =>
  limit === "plan" ? "Enter a percentage from 1 to 100." : "Enter a number above zero.";
