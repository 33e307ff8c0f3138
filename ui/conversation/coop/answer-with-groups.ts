/*
 * Works out which models a participant of a shared session may ask for an answer, grouped by whose
 * they are. The hook feeds the loaded model list to `answerWithGroups`, which does the sorting
 * without any state of its own. Each option's value encodes the side and the model's ref, and
 * `answerWithName` turns such a value back into a name to show.
 */
import { type AnswerWith, answerWithValue, parseAnswerWith } from "@velmora/protocol/coop";
import type { ModelInfo } from "@velmora/protocol/models";
import { modelCapabilityText } from "../../client/model-capability-text.ts";
import { useModels } from "../../client/model-queries.ts";
import { possessive } from "./coop-texts.ts";
import type { CoopView } from "./coop-view.ts";

export interface AnswerWithOption {
  readonly value: string;
  readonly label: string;
  readonly description: string;
  readonly group: string;
  readonly disabled: boolean;
}

/** Models of one side that a participant may ask to answer. */
export interface AnswerWithGroup {
  readonly source: AnswerWith["source"];
  readonly label: string;
  /** Why there is nothing to choose, or why it can't be chosen. */
  readonly note: string | null;
  readonly models: readonly AnswerWithOption[];
}

/**
 * Only an explicit `false` rules a model out, so one with no word on its availability can still be
 * chosen.
 */
export const isSelectableModel = ({ hidden, available }: ModelInfo) =>
  !hidden && available !== false;

export function useAnswerWithGroups(coop: CoopView): AnswerWithGroup[] {
  const { data: models = [] } = useModels();
  return answerWithGroups(coop, models);
}

export function answerWithGroups(coop: CoopView, models: readonly ModelInfo[]): AnswerWithGroup[] {
  if (!coop.shared || coop.ended || coop.role === "viewer") return [];
  const selectable = models.filter(isSelectableModel);
  const optionsOf =
    (source: AnswerWith["source"], group: string, disabled = false) =>
    (model: ModelInfo): AnswerWithOption => ({
      value: answerWithValue({ source, ref: model.ref }),
      label: model.displayName,
      description: modelCapabilityText(model),
      group,
      disabled,
    });
  // The host has a single group, since their own models are the session's.
  if (coop.isHost) {
    const label = "Models";
    return [
      { source: "host", label, note: null, models: selectable.map(optionsOf("host", label)) },
    ];
  }

  const groups: AnswerWithGroup[] = [];
  const { hostName, state } = coop;
  if (state?.settings.shareModels) {
    const label = `${possessive(hostName)} models`;
    // A list that came with the state takes precedence. Its models may be unknown to the guest's
    // own list, and then the description falls back to who pays.
    const shared = state.hostModels
      ? state.hostModels.map(({ ref, displayName }) => {
          const known = models.find((model) => model.ref === ref);
          return {
            value: answerWithValue({ source: "host", ref }),
            label: displayName,
            description: known ? modelCapabilityText(known) : `${hostName} pays for it`,
            group: label,
            disabled: false,
          };
        })
      : // On one server, the guest's list holds the server's models.
        state.via === "server"
        ? selectable.filter(({ personal }) => !personal).map(optionsOf("host", label))
        : [];
    const note = shared.length
      ? null
      : `${possessive(hostName)} list isn’t shown on this computer.`;
    groups.push({ source: "host", label, note, models: shared });
  }
  // Until a state is there, nothing counts as refused. On refusal the models stay listed but
  // disabled, with the note saying why.
  const refused = state?.settings.allowGuestModels === false;
  const label = "Your models";
  groups.push({
    source: "own",
    label,
    note: refused ? `${hostName} hasn’t agreed to send this session to guests’ own models.` : null,
    models: selectable.map(optionsOf("own", label, refused)),
  });
  return groups;
}

/** What a model that answers for somebody is called. */
export function answerWithName(
  value: string,
  models: readonly ModelInfo[],
  hostModels: readonly { ref: string; displayName: string }[] = [],
): string {
  // A value that doesn't parse is taken as a plain model ref.
  const ref = parseAnswerWith(value)?.ref ?? value;
  const known =
    models.find((model) => model.ref === ref) ?? hostModels.find((model) => model.ref === ref);
  // With no known name, what follows the first slash is shown: "a/b" gives "b". Without a slash
  // `indexOf` gives -1, so the slice starts at 0 and keeps the whole ref.
  return known?.displayName ?? ref.slice(ref.indexOf("/") + 1);
}
