import { expect, test } from "vitest";
import { resolveConnection } from "./resolve-server.ts";

/** What was chosen or refused, after which questions, when only this server answers. */
async function resolved(typed: unknown, answering = "") {
  const asked: string[] = [];
  const answers = async (url: string, timeoutMs: number) => {
    asked.push(`${url} ${timeoutMs}`);
    return url === answering;
  };
  const result = await resolveConnection({ mode: "server", serverUrl: typed }, answers).then(
    (connection) => (connection.mode === "server" ? connection.serverUrl : connection.mode),
    (error: Error) => error.message,
  );
  return { result, asked };
}

test("an address without a scheme is tried encrypted first, one with a scheme only as it is", async () => {
  const lan = "http://192.168.1.20:7340";
  expect(await resolved("192.168.1.20:7340", lan)).toEqual({
    result: lan,
    asked: ["https://192.168.1.20:7340 4000", `${lan} 4000`],
  });
  expect(await resolved("our.example", "https://our.example")).toMatchObject({
    result: "https://our.example",
  });
  expect(await resolved(`${lan}/`, "https://192.168.1.20:7340")).toEqual({
    result: `No Velmora server answered at ${lan}.`,
    asked: [`${lan} 5000`],
  });
});

test.each([
  ["our.example", "No Velmora server answered at https://our.example."],
  ["studio:7340/x/", "No Velmora server answered at studio:7340/x, over https:// or http://."],
  ["  ", "Enter the server’s address, for example "],
  ["our server", "Enter the server’s address, for example "],
  [42, "Choose this computer or enter a server URL."],
])("when nobody answers at %s, the person reads: %s", async (typed, message) => {
  expect((await resolved(typed)).result).toContain(message);
});
