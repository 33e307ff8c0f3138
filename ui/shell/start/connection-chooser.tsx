/*
 * The desktop app's first question: run here or use a server. One flag swaps the two choices for
 * the address form and back within the same card.
 */
import { APP } from "@velmora/protocol/app";
import { useState } from "react";
import { openExternal } from "../../client/open-external.ts";
import { AuthCard } from "./auth-card.tsx";
import { ConnectionOptions } from "./connection-options.tsx";
import { LinkButton } from "./link-button.tsx";
import { ServerAddressForm } from "./server-address-form.tsx";

/**
 * The leading slash starts at the root of the docs site, whatever path `APP.docs` has.
 */
const gettingStarted = new URL("/getting-started/", APP.docs).href;

/** Asks a person with the desktop app where their chats should live. */
export function ConnectionChooser({ initialUrl }: { initialUrl?: string | undefined }) {
  // A known address skips the choice and opens the form at once. It is read only on the first
  // render, so a later change of `initialUrl` doesn't switch the view.
  const [isTyping, setIsTyping] = useState(Boolean(initialUrl));
  return (
    <AuthCard
      title="Welcome to Velmora"
      subtitle="Where should Velmora keep your chats?"
      footer={
        <p>
          New to Velmora?{" "}
          <LinkButton onClick={() => openExternal(gettingStarted)}>Get started</LinkButton>
        </p>
      }
    >
      {isTyping ? (
        <ServerAddressForm initialUrl={initialUrl} onBack={() => setIsTyping(false)} />
      ) : (
        <ConnectionOptions onServer={() => setIsTyping(true)} />
      )}
    </AuthCard>
  );
}
