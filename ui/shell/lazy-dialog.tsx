import { type ComponentType, Suspense } from "react";
import type { useDialogState } from "../client/use-dialog-state.ts";

export interface LazyDialogProps {
  state: ReturnType<typeof useDialogState>;
  dialog: ComponentType<{ open: boolean; onOpenChange: (open: boolean) => void }>;
}

/** A dialog whose code is loaded when it is first opened. */
export function LazyDialog({ state, dialog: Dialog }: LazyDialogProps) {
  if (state.key === 0) return null;
  return (
    <Suspense fallback={null}>
      <Dialog open={state.open} onOpenChange={state.onOpenChange} />
    </Suspense>
  );
}
