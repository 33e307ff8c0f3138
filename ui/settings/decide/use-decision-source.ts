/*
 * Combines the server's status, the account's role and a local selection into the options of a
 * select and the source to ask. The selection is matched against the current options on each
 * render, so one that is no longer offered shows as the usual one without a reset of the state.
 */
import { useState } from "react";
import { useAccount } from "../../client/account-queries.ts";
import { useDecisionsStatus } from "../../client/decision-queries.ts";
import type { SelectOption } from "../../kit/select.tsx";

const usual = "usual";

/** Which decision model is asked: the usual one, or for an admin any other. */
export function useDecisionSource(asked: boolean) {
  const { data: status } = useDecisionsStatus({ enabled: asked });
  const { account } = useAccount();
  const [selected, setSelected] = useState(usual);

  const current = status?.source;
  // Anyone but an admin gets an empty list, as does an admin while the status is still loading.
  const offered = (account?.role === "admin" && status?.sources) || [];
  const chosen = offered.find(({ id }) => id === selected)?.id;
  const options: SelectOption[] = [
    { value: usual, label: current ? `${current.label} · ${current.provider}` : "The usual one" },
    ...offered
      .filter(({ id }) => id !== current?.id)
      .map(({ id, label, provider, local }) => ({
        value: id,
        label: `${label} · ${provider}${local ? "" : " · paid"}`,
      })),
  ];
  return {
    options,
    value: options.some(({ value }) => value === selected) ? selected : usual,
    setValue: setSelected,
    /** Undefined asks the usual one. */
    chosen,
    isKnown: status !== undefined,
    canDecide: Boolean(status?.enabled && (current || chosen)),
  };
}
