import type { IntakeWaiver } from './readiness';

/** A record of what was built, from what and how it was proved. Its checksum covers all of it, in this order. */
export interface BuildCapsule {
  readonly schemaVersion: '1.0.0';
  readonly capsuleId: string;
  readonly projectId: string;
  readonly projectName: string;
  readonly projectVersion: string;
  readonly contractHash: string;
  readonly toolchain: {
    readonly platform: string;
    readonly arch: string;
    readonly appVersion: string;
  };
  readonly specManifest: readonly {
    readonly specId: string;
    readonly title: string;
    readonly hash: string;
    readonly status: string;
    readonly criteriaCount: number;
  }[];
  readonly fileChangeLedger: readonly {
    readonly path: string;
    readonly hash: string;
    readonly action: 'create' | 'modify' | 'delete';
    readonly bytes: number;
  }[];
  readonly verificationEvidence: readonly {
    /** "project-final-checks" for those of the whole project. */
    readonly specId: string;
    readonly checkCount: number;
    readonly passed: boolean;
    readonly verifiedAt: string;
  }[];
  readonly sbom: readonly {
    readonly name: string;
    readonly version: string;
    readonly type: 'library' | 'tool';
  }[];
  readonly waivers: readonly IntakeWaiver[];
  readonly exportedAt: string;
  readonly integrityChecksum: string;
}
