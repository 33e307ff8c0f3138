import { useState } from "react";
import { useDialogState } from "../../../client/use-dialog-state.ts";

/** A dialog that opens for different things; the last one stays while the dialog fades away. */
export function useDialogRequest<Request>() {
  const { show: open, ...dialog } = useDialogState();
  const [request, setRequest] = useState<Request>();
  const show = (next?: Request) => {
    setRequest(next);
    open();
  };
  return { ...dialog, request, show };
}
