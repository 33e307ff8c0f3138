import {
  Client,
  type ElicitRequest,
  type ElicitResult,
  type JsonSchemaValidator,
  type jsonSchemaValidator,
  type Tool,
} from "@modelcontextprotocol/client";
import { APP } from "@velmora/protocol/app";

export interface ClientEvents {
  /** The server's tools are others now. */
  onTools(client: Client, tools: readonly Tool[]): void;
  onToolsFailed(client: Client, error: Error): void;
  /** The server asks the person something. */
  onElicit(request: ElicitRequest["params"], signal: AbortSignal): Promise<ElicitResult>;
  onClose(client: Client): void;
}

/** Only models read what tools answer, and a server can ask for checks that never end. */
const noChecks: jsonSchemaValidator = {
  getValidator<Data>(): JsonSchemaValidator<Data> {
    return (answer) => ({ valid: true, data: answer as Data, errorMessage: undefined });
  },
};

/** @param probeTimeoutMs how long a server may take to answer in the newer protocol, if it is asked */
export function newClient(events: ClientEvents, probeTimeoutMs?: number): Client {
  const client = new Client(
    { name: APP.name, version: APP.version },
    {
      capabilities: { elicitation: { form: {}, url: {} } },
      // Its own notes would hold what servers said.
      logger: {},
      jsonSchemaValidator: noChecks,
      ...(probeTimeoutMs !== undefined && {
        versionNegotiation: { mode: "auto", probe: { timeoutMs: probeTimeoutMs } },
      }),
      listChanged: {
        tools: {
          onChanged: (error, tools) => {
            if (error) events.onToolsFailed(client, error);
            else events.onTools(client, tools ?? []);
          },
        },
      },
    },
  );
  client.setRequestHandler("elicitation/create", ({ params }, { mcpReq }) =>
    events.onElicit(params, mcpReq.signal),
  );
  client.onclose = () => events.onClose(client);
  return client;
}
