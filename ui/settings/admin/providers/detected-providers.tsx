/*
 * Lists model servers and keys that were found, each with a button to set it up. Nothing is saved
 * here: the button hands the whole found entry to the parent, which opens its dialog with it. The
 * search itself is passed on to FoundServers, while the rows are made from its data.
 */
import type { DetectedProvider } from "@velmora/protocol/rpc/contract/providers";
import { useDetectedProviders } from "../../../client/model-queries.ts";
import { Button } from "../../../kit/button.tsx";
import { FoundServerRow } from "../../servers/found-server-row.tsx";
import { FoundServers } from "../../servers/found-servers.tsx";
import { withoutScheme } from "../../servers/without-scheme.ts";
import { settingMeta } from "../../setting-meta.ts";
import { ProviderTypeIcon } from "./provider-type-icon.tsx";

interface DetectedProvidersProps {
  onSetUp: (detected: DetectedProvider) => void;
}

/** Model servers and keys that only need to be taken up. */
export function DetectedProviders({ onSetUp }: DetectedProvidersProps) {
  // Its data is undefined until there is a result, and no rows are drawn then.
  const search = useDetectedProviders();
  const { label, description } = settingMeta("providers.detect");
  return (
    <FoundServers id="providers.detect" title={label} description={description} search={search}>
      {search.data?.map((provider) => (
        <FoundServerRow
          key={`${provider.type} ${provider.baseUrl}`}
          tile={<ProviderTypeIcon type={provider.type} />}
          name={provider.label}
          detail={detectedDetail(provider)}
        >
          <Button
            size="sm"
            aria-label={`Set up ${provider.label}`}
            onClick={() => onSetUp(provider)}
          >
            Set up
          </Button>
        </FoundServerRow>
      ))}
    </FoundServers>
  );
}

/**
 * A key from the environment is described by its variable, anything else by its address. Both
 * conditions are needed: an entry with via "env" but no envVar falls back to the address instead
 * of naming an undefined variable.
 */
const detectedDetail = ({ via, envVar, baseUrl }: DetectedProvider) =>
  via === "env" && envVar
    ? `${envVar} is set in the environment`
    : `Running at ${withoutScheme(baseUrl)}`;
