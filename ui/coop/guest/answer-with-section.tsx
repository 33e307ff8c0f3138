/*
 * Lets a guest choose whether the host's models or their own answer their messages. The guest's
 * wish comes from `me` and the host's permissions from `state.settings`; together they decide
 * which controls and notes show. No choice is kept here: it goes out through `coopActions`, and
 * the section follows the props it gets.
 */
import type { CoopState, ModelsChoice, Participant } from "@velmora/protocol/coop";
import { useModels } from "../../client/model-queries.ts";
import { ModelPicker } from "../../composer/models/model-picker.tsx";
import { coopActions } from "../../conversation/coop/coop-actions.ts";
import { possessive, sharedUseText } from "../../conversation/coop/coop-texts.ts";
import { reportCoopError } from "../../conversation/coop/report-coop-error.ts";
import { SegmentedControl } from "../../kit/segmented-control.tsx";
import { CoopSection } from "../coop-headings.tsx";

export interface AnswerWithSectionProps {
  sessionId: string;
  state: CoopState;
  hostName: string;
  /** This person. */
  me: Participant;
}

/** Whose model answers this guest's messages. */
export function AnswerWithSection({ sessionId, state, hostName, me }: AnswerWithSectionProps) {
  // Until the models are loaded the list is empty, so the picker says "Choose a model" even if one
  // is set.
  const { data: models = [] } = useModels();
  const { shareModels, allowGuestModels } = state.settings;
  // The host's models count only while they are shared. If `me.models` is "host" and sharing is
  // off, the choice becomes "own" and the picker appears, without a call that changes `me.models`.
  const choice: ModelsChoice = me.models === "host" && shareModels ? "host" : "own";
  // A model that is not in the list gives undefined and is treated like no choice at all.
  const own = models.find(({ ref }) => ref === me.model);
  const used = sharedUseText(state);
  // Failures end in `reportCoopError`, so the controls can call this without waiting or catching.
  // Switching to "own" sends `me.model` along, so a model set earlier goes with it; switching to
  // "host" sends null.
  const choose = (whose: ModelsChoice, model: string | null) =>
    coopActions(sessionId)
      .models(whose, model)
      .catch((error) => reportCoopError(sessionId, error));

  return (
    <CoopSection label="Answer my messages with">
      {shareModels ? (
        <SegmentedControl
          size="sm"
          aria-label="Answer my messages with"
          items={[
            { value: "host", label: `${possessive(hostName)} models` },
            { value: "own", label: "My models" },
          ]}
          value={choice}
          onValueChange={(whose) => choose(whose, whose === "own" ? me.model : null)}
          className="max-w-full self-start"
        />
      ) : (
        <p className="text-secondary">{hostName} doesn’t share their models in this session.</p>
      )}
      {choice === "host" ? (
        <p className="text-muted text-sm">
          {used
            ? `${hostName} pays for these: ${used}.`
            : `The session’s model answers. ${hostName} pays for it.`}
        </p>
      ) : (
        <>
          <div className="-ml-2.5 flex">
            <ModelPicker
              aria-label="My model"
              align="start"
              value={own?.ref ?? null}
              label={own?.displayName ?? "Choose a model"}
              disabled={!allowGuestModels}
              onChange={(ref) => choose("own", ref)}
            />
          </div>
          {!allowGuestModels ? (
            <p className="text-muted text-sm">
              {hostName} hasn’t agreed to send this session to guests’ own models.
            </p>
          ) : (
            !own && (
              <p className="text-sm text-warning-text">Choose a model to answer your messages.</p>
            )
          )}
        </>
      )}
    </CoopSection>
  );
}
