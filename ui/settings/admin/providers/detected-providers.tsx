import type { DetectedProvider } from "@velmora/protocol/rpc/contract/providers";
import { RefreshCw } from "lucide-react";
import { useDetectedProviders } from "../../../client/model-queries.ts";
import { Button } from "../../../kit/button.tsx";
import { SETTING_LIST_ROW_CLASS } from "../../../kit/icon-tile.tsx";
import { withoutScheme } from "../../servers/without-scheme.ts";
import { settingMeta } from "../../setting-meta.ts";
import { SettingsSection } from "../../settings-section.tsx";
import { ProviderTypeIcon } from "./provider-type-icon.tsx";

interface DetectedProvidersProps {
  onSetUp: (detected: DetectedProvider) => void;
}

/** Model servers and keys that only need to be taken up. */
export function DetectedProviders({ onSetUp }: DetectedProvidersProps) {
  const { data: found, isFetching, refetch } = useDetectedProviders();
  const { label, description } = settingMeta("providers.detect");
  return (
    <SettingsSection
      id="providers.detect"
      title={label}
      description={description}
      action={
        <Button
          size="sm"
          variant="ghost"
          leadingIcon={RefreshCw}
          loading={isFetching}
          onClick={() => refetch()}
        >
          Scan again
        </Button>
      }
    >
      {found?.length === 0 && <p className="text-muted">Nothing new found.</p>}
      {found?.map((provider) => (
        <div key={`${provider.type} ${provider.baseUrl}`} className={SETTING_LIST_ROW_CLASS}>
          <ProviderTypeIcon type={provider.type} />
          <div className="min-w-0 flex-1">
            <p className="font-name">{provider.label}</p>
            <p className="truncate text-sm text-muted">{detectedDetail(provider)}</p>
          </div>
          <Button
            size="sm"
            aria-label={`Set up ${provider.label}`}
            onClick={() => onSetUp(provider)}
          >
            Set up
          </Button>
        </div>
      ))}
    </SettingsSection>
  );
}

const detectedDetail = ({ via, envVar, baseUrl }: DetectedProvider) =>
  via === "env" && envVar
    ? `${envVar} is set in the environment`
    : `Running at ${withoutScheme(baseUrl)}`;
