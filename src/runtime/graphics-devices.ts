export interface GraphicsDevice {
  readonly vendorId: number;
  readonly deviceId: number;
  /** Empty when unknown, as the next ones. */
  readonly vendorName: string;
  readonly deviceName: string;
  readonly driverVersion: string;
  /** It draws the app's windows. */
  readonly isActive: boolean;
}

export type ListGraphicsDevices = () => Promise<readonly GraphicsDevice[]>;
