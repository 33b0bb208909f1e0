import { call, Failure } from "../../shared/call";
import { dressCompanion, type LookPackage } from "../../shared/companion_look";
import { source } from "../../shared/source";
import type { LookFile } from "./look_file";

export interface RemovedLook extends LookPackage {
    archiveSegment: string;
}

export interface Looks {
    installed: LookPackage[];
    removed: RemovedLook[];
    /** Folders of which nothing can be read any more. */
    damaged: string[];
    /** None while the figure looks like itself. */
    worn?: string;
    /** The chosen one can't be worn. */
    isWornDamaged: boolean;
    canAdd: boolean;
}

const unreadable = /^installed_package_(.+@.+?)_(?:index|manifest|install_directory)_\w+$/;
const wornDamaged = ["active_selection_package_unavailable", "active_selection_invalid_json", "active_selection_schema_invalid"];

// Nothing is installed by nothing at all; only a program that installs no looks has another reason.
const canAdd = () => call("companion_install_pet_package", { payload: {} }).then(() => true, ({ code }: Failure) => code !== "flag_disabled");

interface Worn {
    active: boolean;
    packageSegment?: string;
}
const askWorn = () =>
    call<Worn>("companion_get_active_pet_package").then(
        ({ packageSegment }) => ({ worn: packageSegment, isWornDamaged: false }),
        ({ code }: Failure) => ({ worn: undefined, isWornDamaged: wornDamaged.includes(code) }),
    );

export const looks = source<Looks>({
    ask: async () => {
        const [{ packages, warnings }, { archives }, worn, adds] = await Promise.all([
            call<{ packages: LookPackage[]; warnings: string[] }>("companion_list_installed_pet_packages"),
            call<{ archives: RemovedLook[] }>("companion_list_archived_pet_packages"),
            askWorn(),
            canAdd(),
        ]);
        const damaged = warnings.flatMap((warning) => unreadable.exec(warning)?.[1] ?? []);
        return { installed: packages, removed: archives, damaged, ...worn, canAdd: adds };
    },
    everyones: true,
});

/** The figure shows at once what has changed. */
const change = async (command: string, args: Record<string, unknown>) => {
    try {
        await call(command, args);
    } catch (failure) {
        const { errors = [] } = ((failure as Failure).answer ?? {}) as { errors?: string[] };
        const refused = errors.filter((error) => error.startsWith("install_payload_"));
        if (!refused.length) throw failure;
        throw new Failure(refused.some((error) => error.endsWith("_too_large")) ? "look_too_large" : "not_a_look");
    } finally {
        await Promise.all([dressCompanion(), looks.again()]);
    }
};

// What the program wants to hear, in whatever language the player was asked.
const phrase = (action: string, { name, version }: { name: string; version: string }) => `${action} ${name} ${version}`;

export const wear = (packageSegment: string) => change("companion_set_active_pet_package", { packageSegment });

const installation = (file: LookFile) => ({
    schemaVersion: "tarnivel_pet_package_native_install_payload_v1",
    manifest: file.manifest,
    confirmationPhrase: phrase("安装", file),
    files: file.files,
});

export const install = (file: LookFile) => change("companion_install_pet_package", { payload: installation(file) });

/** The older one stays. Who wears it wears the new one from now on. */
export const update = (older: LookPackage, file: LookFile) =>
    change("companion_update_pet_package", {
        payload: {
            schemaVersion: "tarnivel_pet_package_update_payload_v1",
            sourcePackageSegment: older.packageSegment,
            confirmationPhrase: `更新 ${file.name} ${older.version} -> ${file.version}`,
            activate: looks.known.value?.worn === older.packageSegment,
            installPayload: installation(file),
        },
    });

export const setDisabled = (look: LookPackage, disabled: boolean) =>
    change("companion_set_pet_package_disabled", {
        payload: { packageSegment: look.packageSegment, disabled, confirmationPhrase: phrase(disabled ? "停用" : "启用", look) },
    });

export const remove = (look: Pick<LookPackage, "packageSegment" | "name" | "version">) =>
    change("companion_uninstall_pet_package", { payload: { packageSegment: look.packageSegment, confirmationPhrase: phrase("卸载", look) } });

/** The program calls it so when it can't read its name. */
export const removeDamaged = (packageSegment: string) => remove({ packageSegment, name: "Installed pet", version: "-" });

export const restore = (look: RemovedLook) =>
    change("companion_restore_pet_package", { payload: { archiveSegment: look.archiveSegment, confirmationPhrase: phrase("恢复", look) } });

const newer = new Intl.Collator("en", { numeric: true });

const segmentPart = (text: string, fallback: string) =>
    text.toLowerCase().replace(/[^a-z0-9._-]+/g, "-").slice(0, 80).replace(/^-+|-+$/g, "") || fallback;

/**
 * The installed look that a file brings a newer version of, the one that is worn first. None when the file's own version
 * is there, though it may be damaged: then it takes that one's place.
 */
export const olderOf = ({ installed, damaged, worn }: Pick<Looks, "installed" | "damaged" | "worn">, { id, version }: Pick<LookFile, "id" | "version">) => {
    const segment = `${segmentPart(id, "pet")}@${segmentPart(version, "0.0.0")}`;
    if (damaged.includes(segment) || installed.some(({ packageSegment }) => packageSegment === segment)) return undefined;
    const older = installed.filter((look) => look.id === id && !look.disabled && newer.compare(version, look.version) > 0);
    return older.find(({ packageSegment }) => packageSegment === worn) ?? older.sort((one, other) => newer.compare(other.version, one.version))[0];
};
