import type { ScreenLockStatus } from "@velmora/protocol/accounts";
import { UserPrefs } from "@velmora/protocol/prefs";
import { AccountService } from "../../accounts/account-service.ts";
import { AuditLog } from "../../audit/audit-log.ts";
import type { Area } from "../area.ts";
import { isLocal } from "../backend-platform.ts";
import type { Services } from "../services.ts";

export interface AccountServices {
  readonly audit: AuditLog;
  readonly accounts: AccountService;
  readonly screenLock: ScreenLock;
  readonly prefs: Prefs;
}

export interface ScreenLock {
  readonly locked: boolean;
  status(): ScreenLockStatus;
}

export interface Prefs {
  get(userId: string): UserPrefs;
}

export const accounts: Area = { build };

async function build({ platform, database }: Services): Promise<AccountServices> {
  const audit = new AuditLog(database, {
    enabled: () => !isLocal(platform),
    onError: platform.logger.error,
  });
  return {
    audit,
    accounts: new AccountService({ database, record: audit.record }),
    screenLock: noLock,
    prefs: { get: () => UserPrefs.parse({}) },
  };
}

const noLock: ScreenLock = {
  locked: false,
  status: () => ({ enabled: false, kind: null, autoLockMinutes: 0, locked: false, retryAt: null }),
};
