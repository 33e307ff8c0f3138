import { join } from "node:path";
import { AccountService } from "../../accounts/account-service.ts";
import { DeviceRepo } from "../../accounts/device-repo.ts";
import { PrefsRepo } from "../../accounts/prefs-repo.ts";
import { ScreenLock } from "../../accounts/screen-lock.ts";
import { AuditLog } from "../../audit/audit-log.ts";
import type { Area } from "../area.ts";
import { isLocal } from "../backend-platform.ts";
import type { Services } from "../services.ts";

export interface AccountServices {
  readonly audit: AuditLog;
  readonly accounts: AccountService;
  readonly prefs: PrefsRepo;
  readonly devices: DeviceRepo;
  readonly screenLock: ScreenLock;
}

export const accounts: Area = { build };

function build({ platform, database }: Services): AccountServices {
  const audit = new AuditLog(database, {
    enabled: () => !isLocal(platform),
    onError: platform.logger.error,
  });
  const screenLock = new ScreenLock(join(platform.dataDir, "screen-lock.json"));
  // Elsewhere nobody sits at the computer that the lock is for.
  if (isLocal(platform)) screenLock.load();
  return {
    audit,
    accounts: new AccountService({ database, record: audit.record }),
    prefs: new PrefsRepo(database),
    devices: new DeviceRepo(database),
    screenLock,
  };
}
