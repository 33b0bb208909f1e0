import { call } from "./call";
import { native } from "./native";
import { ownAddress } from "./own_address";

/**
 * What the companion's figure wears: the address of a picture for each posture. "idle" stands in for a missing one, and
 * without that the figure looks like itself.
 */
export type Look = Partial<Record<string, string>>;

/** A look that is installed. */
export interface LookPackage {
    packageSegment: string;
    id: string;
    name: string;
    version: string;
    installedAtMs: number;
    disabled: boolean;
    missingInstalledAssetCount: number;
    assets: { id: string; assetUrl: string }[];
}

/** The time tells a picture from the one that had its address before. */
export const lookOf = ({ assets, installedAtMs }: LookPackage): Look =>
    Object.fromEntries(assets.map(({ id, assetUrl }) => [id, `${ownAddress(assetUrl)}?${installedAtMs}`]));

export const lookEvent = "tarn:companion-look";
export const lookWantedEvent = "tarn:companion-look-wanted";

/** The figure's page may not ask what was chosen, so the main one tells it. */
export const dressCompanion = async () => {
    const chosen = await call<{ active: boolean; package?: LookPackage }>("companion_get_active_pet_package").catch(() => undefined);
    await native.emit(lookEvent, [chosen?.package ? lookOf(chosen.package) : {}]);
};
