/*
 * Runs a copy from a button whose label, icon and spinner follow one state: idle, working, then
 * copied or failed, and back to idle after 2.5 seconds.
 */
import { Check, Copy } from "lucide-react";
import { useEffect, useState } from "react";
import { copyDiagnostics } from "../client/diagnostics/copy-diagnostics.ts";
import { Button, type ButtonProps } from "./button.tsx";

const labels = {
  idle: "Copy diagnostics",
  working: "Copy diagnostics",
  copied: "Copied",
  failed: "Couldn’t copy",
};

/** Copies what helps to find out why something goes wrong. */
export function CopyDiagnosticsButton(props: Pick<ButtonProps, "variant" | "size">) {
  const [state, setState] = useState<keyof typeof labels>("idle");
  useEffect(() => {
    // Idle and working have no timer; working ends when the copy settles.
    if (state !== "copied" && state !== "failed") return;
    const timer = setTimeout(() => setState("idle"), 2500);
    return () => clearTimeout(timer);
  }, [state]);

  const copy = async () => {
    setState("working");
    // A rejection becomes null, so both ways of failing end in the failed label.
    const text = await copyDiagnostics().catch(() => null);
    setState(text === null ? "failed" : "copied");
  };
  return (
    <Button
      {...props}
      aria-live="polite"
      loading={state === "working"}
      leadingIcon={state === "copied" ? Check : Copy}
      onClick={copy}
    >
      {labels[state]}
    </Button>
  );
}
