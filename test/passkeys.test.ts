/*
 * Takes one passkey from registration to sign-in against a running Chromium, with the server's
 * side called directly. openPage serves a small page that turns JSON options into WebAuthn calls,
 * and a virtual authenticator answers in the owner's place. The test carries options from Passkeys
 * to the page and hands the page's answer back together with the flowId that came with those
 * options. Both services work on one in-memory database, which is where the account, the passkey
 * and the session meet.
 */
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import type { AuthenticationResponseJSON, RegistrationResponseJSON } from "@simplewebauthn/server";
import { AccountService } from "@velmora/core/accounts/account-service";
import { Passkeys } from "@velmora/core/accounts/passkeys";
import { openDatabase } from "@velmora/core/store/open-database";
import { chromiumPath } from "@velmora/testkit/chromium";
import { chromium } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";

/**
 * Top-level constants of a classic script stay visible to expressions evaluated in the page later,
 * which is how openPage reaches create and get by name.
 */
const html = `<!doctype html><title>Passkeys</title><script>
  const create = async (options) => {
    const publicKey = PublicKeyCredential.parseCreationOptionsFromJSON(options);
    return (await navigator.credentials.create({ publicKey })).toJSON();
  };
  const get = async (options) => {
    const publicKey = PublicKeyCredential.parseRequestOptionsFromJSON(options);
    return (await navigator.credentials.get({ publicKey })).toJSON();
  };
</script>`;

/** Opens the page in a browser whose owner confirms every passkey at once. */
async function openPage() {
  const server = createServer((_, response) => {
    response.setHeader("Content-Type", "text/html").end(html);
  });
  onTestFinished(() => void server.close());
  await once(server.listen(0, "127.0.0.1"), "listening");
  // A passkey belongs to a domain and can't belong to an IP address, so the page is opened as
  // localhost although the server listens on 127.0.0.1. Browsers also allow WebAuthn on localhost
  // without HTTPS.
  const origin = `http://localhost:${(server.address() as AddressInfo).port}`;

  const args = ["--disable-background-networking", "--disable-component-update", "--disable-sync"];
  const browser = await chromium.launch({
    executablePath: chromiumPath ?? "",
    args,
    // Chromium can't protect itself when it runs as root.
    chromiumSandbox: process.getuid?.() !== 0,
  });
  onTestFinished(() => browser.close());
  const page = await browser.newPage();
  const devtools = await page.context().newCDPSession(page);
  await devtools.send("WebAuthn.enable");
  // The sign-in options are made without naming a user, so the authenticator has to keep keys that
  // it can find by itself.
  await devtools.send("WebAuthn.addVirtualAuthenticator", {
    options: {
      protocol: "ctap2",
      transport: "internal",
      hasResidentKey: true,
      hasUserVerification: true,
      isUserVerified: true,
    },
  });
  await page.goto(origin);
  return {
    origin,
    create: (options: object) =>
      page.evaluate<RegistrationResponseJSON>(`create(${JSON.stringify(options)})`),
    get: (options: object) =>
      page.evaluate<AuthenticationResponseJSON>(`get(${JSON.stringify(options)})`),
  };
}

test.skipIf(!chromiumPath)("a browser adds a passkey and signs in with it", async () => {
  const database = openDatabase(":memory:");
  const accounts = new AccountService({ database });
  const passkeys = new Passkeys({ database, accounts });
  const ada = accounts.insertUser({ username: "ada", name: "Ada", role: "user", passwordHash: "" });
  const { origin, create, get } = await openPage();
  const site = { name: "Velmora", origin };

  const adding = await passkeys.registrationOptions(ada, site);
  const created = await create(adding.options);
  await passkeys.register(ada, adding.flowId, created, site, "Laptop");
  const again = await passkeys.registrationOptions(ada, site);
  // The browser raises this error when its authenticator already holds a passkey that the options
  // exclude, so the new options must list the one just registered.
  await expect(create(again.options)).rejects.toThrow("InvalidStateError");

  const signIn = async () => {
    const { flowId, options } = await passkeys.authenticationOptions(site);
    return passkeys.signIn(flowId, await get(options), site, { clientKind: "web" });
  };
  // Twice, since the browser counts how often a passkey was used.
  await signIn();
  const { token, user } = await signIn();
  expect(user.username).toBe("ada");
  expect(accounts.authenticate(token)?.user.id).toBe(ada.id);
});
