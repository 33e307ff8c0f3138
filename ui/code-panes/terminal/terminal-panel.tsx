/*
 * Mounts a terminal widget and connects it to a shell for as long as the component lives. One
 * effect builds the widget, fits it, opens the connection and hands out a handle; its cleanup
 * undoes all of that. When the shell ends, a notice appears with a button that runs the effect
 * again. Theme changes take a separate effect, so they recolour the widget and leave the shell
 * running.
 */
import "@xterm/xterm/css/xterm.css";
import { FitAddon } from "@xterm/addon-fit";
import { Terminal } from "@xterm/xterm";
import { useEffect, useRef, useState } from "react";
import { useDocumentTheme } from "../../client/use-document-theme.ts";
import { Button } from "../../kit/button.tsx";
import { connectTerminal } from "./terminal-connection.ts";
import { terminalTheme } from "./terminal-theme.ts";

/** What others can do with a terminal once it is there. */
export interface TerminalHandle {
  readonly clear: () => void;
  readonly focus: () => void;
  readonly run: (command: string) => void;
}

export interface TerminalPanelProps {
  workspaceId: string;
  /** The folder that the shell starts in; else the root. */
  dir?: string | undefined;
  label?: string;
  /**
   * Called with null when the shell goes away, so the receiver must drop the old handle.
   */
  onHandle: (handle: TerminalHandle | null) => void;
}

/** One shell. */
export default function TerminalPanel(props: TerminalPanelProps) {
  const { workspaceId, dir, label = "Terminal", onHandle } = props;
  const container = useRef<HTMLDivElement>(null);
  const terminal = useRef<Terminal | null>(null);
  const [notice, setNotice] = useState<string | null>(null);
  // Only a counter: a new value reruns the effect, which tears down the old widget and starts a
  // fresh shell.
  const [restarts, setRestarts] = useState(0);
  const theme = useDocumentTheme();

  // biome-ignore lint/correctness/useExhaustiveDependencies: only another shell starts it again
  useEffect(() => {
    const element = container.current;
    if (!element) return;
    const font = getComputedStyle(element).getPropertyValue("--vm-font-code").trim() || "monospace";
    const widget = new Terminal({
      fontFamily: font,
      fontSize: 12,
      lineHeight: 1.07,
      cursorBlink: true,
      theme: terminalTheme(theme),
    });
    const fit = new FitAddon();
    widget.loadAddon(fit);
    widget.open(element);
    // A panel hidden by its tab has no width, and fitting it then would shrink the shell. The
    // observer calls this again once it is shown.
    const refit = () => {
      if (element.clientWidth > 0) fit.fit();
    };
    refit();
    // Comes after the first fit, so the shell opens at the size on screen. The widget itself
    // serves as the screen, with its cols, rows and write.
    const connection = connectTerminal(workspaceId, dir, widget, setNotice);
    widget.onData(connection.input);
    widget.onResize(connection.resize);
    const observer = new ResizeObserver(refit);
    observer.observe(element);
    // The font promise can't be cancelled, so this flag keeps it from touching a disposed widget.
    let isGone = false;
    void document.fonts.ready.then(() => {
      if (isGone) return;
      // Only another name makes the widget measure the font that has loaded by now.
      widget.options.fontFamily = `${font}, monospace`;
      widget.options.fontFamily = font;
      // The loaded font may have other cell sizes, which changes how many columns and rows fit.
      refit();
    });
    terminal.current = widget;
    onHandle({
      clear: () => widget.clear(),
      focus: () => widget.focus(),
      run: connection.run,
    });
    return () => {
      isGone = true;
      terminal.current = null;
      onHandle(null);
      // The observer and the connection end before the widget is disposed, so neither calls into
      // it afterwards.
      observer.disconnect();
      connection.close();
      widget.dispose();
    };
  }, [workspaceId, dir, restarts]);

  useEffect(() => {
    // Options can be set on a live widget, so the scrollback survives a change of theme.
    if (terminal.current) terminal.current.options.theme = terminalTheme(theme);
  }, [theme]);

  return (
    <section
      aria-label={label}
      className="flex min-h-0 flex-1 flex-col bg-(--vm-background-sunken)"
    >
      <div ref={container} className="min-h-0 flex-1 overflow-hidden px-2 pt-2" />
      {notice && (
        <div
          role="status"
          className="flex items-center gap-2 border-t border-subtle px-3 py-1.5 text-secondary text-sm"
        >
          <span className="min-w-0 flex-1">{notice}</span>
          <Button
            size="sm"
            onClick={() => {
              setNotice(null);
              setRestarts(restarts + 1);
            }}
          >
            Restart
          </Button>
        </div>
      )}
    </section>
  );
}
