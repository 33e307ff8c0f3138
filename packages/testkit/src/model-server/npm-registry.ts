import { createHash } from "node:crypto";
import type { Exchange } from "./exchange.ts";
import type { JsonObject } from "./json.ts";
import { madeTarball } from "./made-tarball.ts";
import type { Route, Service } from "./service.ts";
import type { ServiceOptions } from "./services.ts";

export interface ScriptedPackage {
  name: string;
  version?: string;
  /** Path within the package to content. */
  files?: Record<string, string>;
  /** Laid over what the registry tells of the download: a wrong `integrity`, a `tarball` on another host. */
  dist?: JsonObject;
}

/** The npm registry: each package's latest record, and its tarball. */
export function npmRegistry({ packages = [] }: ServiceOptions): Service {
  return {
    errorBody: ({ message }) => ({ error: message }),
    routes: Object.assign({}, ...packages.map(routesOf)),
  };
}

function routesOf({ name, version = "1.2.3", files = {}, dist }: ScriptedPackage) {
  const tarball = madeTarball(
    Object.entries(files).map(([path, content]) => [`package/${path}`, content]),
  );
  const path = `/${name}/-/${name.replace(/^.*\//, "")}-${version}.tgz`;
  const integrity = `sha512-${createHash("sha512").update(tarball).digest("base64")}`;
  const latest = (exchange: Exchange) =>
    exchange.json({
      name,
      version,
      dist: { tarball: `${registryOf(exchange)}${path}`, integrity, ...dist },
    });
  return {
    [`GET /${name}/latest`]: latest,
    [`GET /${name.replace("/", "%2f")}/latest`]: latest,
    [`GET ${path}`]: (exchange) =>
      exchange.send(200, tarball, {
        "content-type": "application/octet-stream",
        "content-length": String(tarball.length),
      }),
  } satisfies Record<string, Route>;
}

/** The download is where the client believes the registry to be. */
function registryOf({ headers, address }: Exchange): string {
  const host = headers["x-forwarded-host"];
  return host ? `https://${host}` : address;
}
