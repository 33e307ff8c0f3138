import { useCallback, useState } from "react";

/** Whether a dialog is open. Its content takes `key`, so that each opening starts afresh. */
export function useDialogState() {
  const [{ open, key }, setState] = useState({ open: false, key: 0 });
  const show = useCallback(() => setState(({ key }) => ({ open: true, key: key + 1 })), []);
  const onOpenChange = useCallback(
    (open: boolean) => setState((state) => ({ ...state, open })),
    [],
  );
  return { open, key, show, onOpenChange };
}
