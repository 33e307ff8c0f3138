/*
 * Asks whether the connector in a request may be added, and answers with "allow" or "deny". On the
 * web, a connector on a private host may be reached through this computer if it lends HTTP; adding
 * it then changes the lending first and answers only when that has worked. Buttons and keys share
 * the same two actions, and both do nothing while an answer or a lending change is under way.
 */
import { useState } from "react";
import { useAppInfo } from "../../client/app-info.ts";
import { applyLendingChange } from "../../client/apply-lending-change.ts";
import { isPrivateHost } from "../../client/is-private-host.ts";
import { toastError } from "../../client/toast-error.ts";
import { urlHost } from "../../client/url-host.ts";
import { useDeviceLending } from "../../client/use-device-lending.ts";
import { asRecord, asString } from "../steps/tool-call-input.ts";
import { AskButton, AskButtonBar, enterKeyCap, modKeyCap } from "./ask-buttons.tsx";
import { AskCard } from "./ask-card.tsx";
import type { AskProps } from "./ask-props.ts";
import { SayWhyButton, useWhyNot, WhyNotField, withWhyNotKeys } from "./why-not.tsx";

/** Asks whether a connector may join the person's own. */
export function AddConnectorCard({ request, sending, respond }: AskProps) {
  const input = asRecord(request.input);
  const [id = "", name, url = "", reason] = [input.id, input.name, input.url, input.reason].map(
    asString,
  );
  // False until the app info has loaded, so the text for a connector on this computer is what
  // shows at first.
  const isServer = useAppInfo().data?.surface === "web";
  const { lends } = useDeviceLending();
  const [isLending, setIsLending] = useState(false);
  const isBusy = sending || isLending;
  const why = useWhyNot((message) => respond({ behavior: "deny", message }), isBusy);

  const isPrivate = isServer && isPrivateHost(url);
  // Needs all three: the web surface, a private host and a device that lends HTTP. Otherwise
  // adding sends the answer straight away.
  const reachesThroughHere = isPrivate && lends("http");
  const host = urlHost(url);
  const where = !isServer
    ? "It joins Settings › Connectors on this computer"
    : reachesThroughHere
      ? `It joins your connectors, reached through this computer: ${host} is on its network`
      : isPrivate
        ? `It joins your connectors. ${host} is on a computer’s network: allow it in Customize › Connectors in the Velmora desktop app on that computer`
        : "It joins your connectors";

  const refuse = () => {
    // The keys call this directly, past the disabled state of the buttons, so it has to check for
    // itself.
    if (!isBusy) respond({ behavior: "deny" });
  };
  const add = async () => {
    if (isBusy) return;
    if (reachesThroughHere) {
      setIsLending(true);
      try {
        // Only scheme, host and port are lent; a path such as "/mcp" is dropped. A malformed URL
        // throws here, inside the try, and ends as a toast.
        const baseUrl = new URL(url).origin;
        await applyLendingChange({ kind: "http", id, baseUrl, allowed: true });
      } catch (error) {
        toastError(error);
        // Leaves without an answer, so the request stays open and can be tried again. The finally
        // block still runs and frees the buttons.
        return;
      } finally {
        setIsLending(false);
      }
    }
    respond({ behavior: "allow" });
  };

  return (
    <AskCard
      title={`Add ${name} to your connectors?`}
      keys={withWhyNotKeys(why, {
        escape: refuse,
        mod: () => void add(),
        // The digits match the caps on the buttons: 1 refuses and 2 adds. Other digits do nothing.
        digit: (digit) => {
          if (digit === 1) refuse();
          if (digit === 2) void add();
        },
      })}
    >
      {reason && <p>{reason}</p>}
      <p className="break-all rounded-md bg-code-background px-3 py-2 font-mono text-sm">{url}</p>
      <p className="text-muted text-sm">{where}, and its tools can be used in this conversation.</p>
      <WhyNotField why={why} sending={isBusy} />
      <AskButtonBar
        start={
          <>
            <AskButton label="Don’t add" caps={["1", "Esc"]} disabled={isBusy} onClick={refuse} />
            <SayWhyButton why={why} disabled={isBusy} />
          </>
        }
        end={
          <AskButton
            primary
            label="Add connector"
            caps={["2", modKeyCap, enterKeyCap]}
            disabled={isBusy}
            onClick={add}
          />
        }
      />
    </AskCard>
  );
}
