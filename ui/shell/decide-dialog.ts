import { type ComponentType, lazy } from "react";
import { useDecisionsReady } from "../client/decision-queries.ts";

interface DecideDialogFile {
  readonly DecideDialog: ComponentType<{ open: boolean; onOpenChange: (open: boolean) => void }>;
}

const [load] = Object.values(
  import.meta.glob<DecideDialogFile>("../settings/**/decide-dialog.tsx"),
);

export const DecideDialog = lazy(async () => ({
  default: (await load?.())?.DecideDialog ?? (() => null),
}));

/** Whether the app can offer it now. */
export const useCanDecide = () => useDecisionsReady() && load !== undefined;
