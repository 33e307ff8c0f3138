import { useState } from "react";
import { computerGrantTarget, otherComputerOf } from "../../client/computer-use.ts";
import { toastError } from "../../client/toast-error.ts";
import { useDesktopConnection } from "../../client/use-desktop-connection.ts";
import { asRecord, asString } from "../steps/tool-call-input.ts";
import type { AskProps } from "./ask-props.ts";

/** Who can allow the use of a computer: this window's desktop app, another one, or nobody here. */
export function useComputerAsk({ request, sending, respond }: AskProps) {
  const { data: connection } = useDesktopConnection();
  const [isGranting, setIsGranting] = useState(false);
  const target = computerGrantTarget(request.input, connection);
  const other = otherComputerOf(request.input, connection);
  const isBusy = sending || isGranting;
  return {
    /** Under which name this computer's desktop app records the answer. */
    target,
    canAllow: target !== null || other !== null,
    isBusy,
    /** What stands in place of this computer's notes. */
    elsewhereNote:
      target !== null
        ? null
        : other
          ? `For ${other.name}, where this session runs: its Velmora desktop app allows what you pick here.`
          : "Allow this in the Velmora desktop app on the computer running this session.",
    reason: asString(asRecord(request.input).reason),
    /** Allows it here first, where that is this computer's to do; `choice` goes to another one. */
    allow: async (
      allowHere: (backend: string) => Promise<void>,
      choice: NonNullable<Extract<Parameters<typeof respond>[0], { behavior: string }>["computer"]>,
    ) => {
      if (isBusy) return;
      if (target === null) {
        if (other) respond({ behavior: "allow", computer: choice });
        return;
      }
      setIsGranting(true);
      try {
        await allowHere(target);
        respond({ behavior: "allow" });
      } catch (error) {
        toastError(error);
      } finally {
        setIsGranting(false);
      }
    },
  };
}
