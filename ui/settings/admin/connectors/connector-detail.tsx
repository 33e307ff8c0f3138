/*
 * Shows one connector with its state, its sign-in, a connection test, its options and its tools.
 * The state is worked out from the saved config and the live status, and the sign-in from that
 * state; together they decide which buttons and messages appear. A test writes its result into the
 * shared status query, from which a fresh status can flow back in as a prop. Tool rules are loaded
 * once here, for both the tools list and the options menu.
 */
import type { McpServerConfig, McpServerStatus } from "@velmora/protocol/mcp";
import { ArrowLeft } from "lucide-react";
import { useId, useState } from "react";
import { pluralCount } from "../../../client/plural-count.ts";
import { queryClient } from "../../../client/query-client.ts";
import { queryKeys } from "../../../client/query-keys.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { toastError } from "../../../client/toast-error.ts";
import { Badge } from "../../../kit/badge.tsx";
import { Button } from "../../../kit/button.tsx";
import { ConnectorIcon } from "./connector-icon.tsx";
import {
  CONNECTOR_TYPE_LABELS,
  connectorSignIn,
  connectorState,
  connectorTarget,
} from "./connector-labels.ts";
import { ConnectorOptions } from "./connector-options.tsx";
import { connectorPreset } from "./connector-presets.ts";
import { ConnectorStatusLabel } from "./connector-status-label.tsx";
import { ConnectorTools } from "./connector-tools.tsx";
import { useConnectorSignIn } from "./use-connector-sign-in.ts";
import { useToolRules } from "./use-tool-rules.ts";

interface ConnectorDetailProps {
  name: string;
  config: McpServerConfig;
  /**
   * Undefined until the backend reports on this connector; an enabled one then shows as
   * connecting.
   */
  status: McpServerStatus | undefined;
  /** The backend is the desktop app's own. */
  desktop: boolean;
  /**
   * Also called once the connector has been removed, as there is nothing left to show.
   */
  onBack: () => void;
}

export function ConnectorDetail({ name, config, status, desktop, onBack }: ConnectorDetailProps) {
  const heading = useId();
  // The config wins over the status: a connector that is turned off is "disabled" even if an older
  // status still says "ready".
  const state = connectorState(config, status);
  // Undefined unless the state is "error". So an enabled connector with auth that works can be
  // signed out, while one that still waits for its sign-in can't.
  const signIn = connectorSignIn(state, status);
  const { starting, start, cancel } = useConnectorSignIn(name);
  const rules = useToolRules(name);
  const [testing, setTesting] = useState(false);
  // Use this list rather than status.tools below, or the tools vanish from the page during each
  // reconnect.
  const tools = useLastTools(state, status?.tools);
  const preset = connectorPreset(config.preset);
  // The command with its arguments, or the URL. It is cut to one line on the page, with the full
  // text in the title.
  const target = connectorTarget(config);

  const test = async () => {
    setTesting(true);
    try {
      // Tests the saved connector by its name and returns its new status.
      const tested = await rpcClient.call("mcp.test", { name });
      // Puts the result into the cache without another fetch. If no list is cached yet, the
      // updater returns undefined and the cache stays as it was. A personal connector may have the
      // same name, so its entry is passed over.
      queryClient.setQueryData<McpServerStatus[]>(queryKeys.mcp, (all) =>
        all?.map((one) => (one.name === name && !one.personal ? tested : one)),
      );
    } catch (error) {
      toastError(error);
    }
    // Reached after a failure as well, since the catch doesn't throw again; otherwise the button
    // would go on loading.
    setTesting(false);
  };

  return (
    <>
      <section aria-labelledby={heading}>
        {/* What had the focus before is gone. */}
        <Button
          autoFocus
          size="sm"
          variant="ghost"
          leadingIcon={ArrowLeft}
          onClick={onBack}
          className="-ml-2.5"
        >
          All connectors
        </Button>
        <header className="mt-3 flex flex-wrap items-center gap-x-2.5 gap-y-2">
          <ConnectorIcon preset={config.preset} />
          <h3 id={heading} className="text-lg font-semibold wrap-anywhere">
            {name}
          </h3>
          <Badge>{CONNECTOR_TYPE_LABELS[config.type]}</Badge>
          <div className="ml-auto flex items-center gap-1">
            {signIn === "needed" ? (
              <Button size="sm" variant="primary" loading={starting} onClick={start}>
                Sign in
              </Button>
            ) : (
              <Button
                size="sm"
                disabled={!config.enabled || signIn === "waiting"}
                loading={testing}
                onClick={test}
              >
                Test connection
              </Button>
            )}
            <ConnectorOptions
              name={name}
              config={config}
              desktop={desktop}
              canSignOut={config.auth !== undefined && config.enabled && !signIn}
              forgetRules={rules.forget}
              onRemoved={onBack}
            />
          </div>
        </header>
        {preset && <p className="mt-2 text-secondary">{preset.description}</p>}
        <p title={target} className="mt-2 truncate font-mono text-sm text-muted">
          {target}
        </p>
        <p role="status" className="mt-2 flex flex-wrap items-center gap-x-1.5 text-secondary">
          <ConnectorStatusLabel state={state} signIn={signIn} />
          {factsOf(state, tools.length, status).map((fact) => (
            <span key={fact}>· {fact}</span>
          ))}
        </p>
        {state === "error" && status?.error && (
          <p role="alert" className="mt-2 wrap-anywhere text-danger-text">
            {status.error}
          </p>
        )}
        {state === "error" && preset?.setup && (
          <p className="mt-2 text-secondary">{preset.setup}</p>
        )}
        {signIn === "needed" && (
          <p className="mt-2 text-secondary">
            {state === "ready"
              ? "One of its tools needs more than the sign-in allows. Sign in again to allow it."
              : "Sign in to connect it. Every session then uses this sign-in."}
          </p>
        )}
        {signIn === "waiting" && (
          <div className="mt-2 flex flex-wrap items-center gap-2 text-secondary">
            Waiting for you to sign in {desktop ? "in your browser" : "in the other tab"}…
            <Button size="sm" loading={starting} onClick={start}>
              Open it again
            </Button>
            <Button size="sm" variant="ghost" onClick={cancel}>
              Cancel
            </Button>
          </div>
        )}
      </section>
      <ConnectorTools {...{ name, config, state, signIn, tools, rules }} />
    </>
  );
}

type Tools = McpServerStatus["tools"];

/** While it connects anew, a connector goes on showing the tools that it had. */
function useLastTools(state: McpServerStatus["state"], tools: Tools = []): Tools {
  // Starts empty, so a connector that is connecting when the page opens has no earlier tools to
  // show.
  const [last, setLast] = useState<Tools>([]);
  // Set during rendering, which makes React render again at once. The comparison stops that from
  // repeating: it holds as long as the same array comes in. Empty lists never get here, so the new
  // [] default can't cause a loop.
  if (tools.length > 0 && tools !== last) setLast(tools);
  if (tools.length > 0) return tools;
  // Only "connecting" brings back the old tools; with an error or when turned off the list is
  // empty. For example, 5 tools stay listed through a reconnect and go if it ends in an error.
  return state === "connecting" ? last : [];
}

/**
 * The short facts after the status label. The count appears only when ready, so tools carried over
 * during a reconnect aren't counted. The texts serve as React keys and must differ from each
 * other.
 */
function factsOf(state: string, tools: number, status: McpServerStatus | undefined): string[] {
  const eras = { modern: "MCP 2026-07-28", legacy: "MCP 2025 or earlier" };
  return [
    ...(state === "ready" ? [pluralCount(tools, "tool")] : []),
    ...(status?.protocolEra ? [eras[status.protocolEra]] : []),
  ];
}
