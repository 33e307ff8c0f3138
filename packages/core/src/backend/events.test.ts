import { expect, onTestFinished, test } from "vitest";
import { madeServices } from "./made-services.ts";

const SECRET = "sk-secret";

test("people who manage nothing see the settings without keys, addresses and commands", async () => {
  const { services, signUp, connect, errors, end } = await madeServices({ surface: "web" });
  onTestFinished(end);
  const admin = connect({ token: await signUp("ada") });
  const person = connect({ token: await signUp("bob") });
  const stranger = connect({});
  const { settings } = services;
  const provider = {
    id: "own",
    type: "openai-compatible",
    name: "Ours",
    baseUrl: `http://${SECRET}`,
  };
  const webSearch = { provider: "brave", apiKey: SECRET };
  const run = { matcher: "", hooks: [{ type: "command", command: SECRET }] };
  await settings.set("global", ["providers"], [provider]);
  await settings.set("global", ["capabilities", "webSearch"], webSearch);
  await settings.set("global", ["hooks", "Stop"], [run]);
  await settings.set("global", ["mcpServers", "files"], { command: SECRET });
  await settings.set("global", ["models", "overrides", "own/big"], { systemPrompt: SECRET });

  const last = ({ events }: typeof admin) =>
    JSON.stringify(events.filter(({ name }) => name === "settings.changed").at(-1));
  expect(last(admin).split(SECRET)).toHaveLength(6);
  expect(last(person)).toContain("Ours");
  expect(last(person)).not.toContain(SECRET);
  expect(stranger.events).toEqual([]);
  expect(errors).toEqual([]);
});
