import owl from "../../../../looks/night-owl/idle.png?inline";
import { type Answers, clickOn, find, type Samples } from "../../../gallery/sample";

const state = (visible: boolean) => ({
    companion_get_native_window_state: { success: true, enabled: true, visible, anchorPresentation: { mode: "compact" } },
});
const address = "/settings/companion";

const look = (version: string, more: object = {}) => ({
    packageSegment: `night-owl@${version}`,
    id: "night-owl",
    name: "Night Owl",
    version,
    installedAtMs: 1,
    disabled: false,
    missingInstalledAssetCount: 0,
    assets: [{ id: "idle", assetUrl: `${owl}#` }],
    ...more,
});
const removed = look("0.8.0", { archiveSegment: ".removed-night-owl@0.8.0-1" });

const looks = (packages: object[], more: Answers = {}): Answers => ({
    ...state(true),
    companion_list_installed_pet_packages: { success: true, packages, warnings: [] },
    companion_list_archived_pet_packages: { success: true, archives: [] },
    companion_get_active_pet_package: { success: true, active: false },
    companion_install_pet_package: { success: false, errors: ["install_payload_invalid"] },
    ...more,
});
const all = looks([look("1.0.0"), look("0.9.0", { disabled: true })], {
    companion_list_installed_pet_packages: {
        success: true,
        packages: [look("1.0.0"), look("0.9.0", { disabled: true })],
        warnings: ["installed_package_river-fox@2.1.0_index_missing"],
    },
    companion_list_archived_pet_packages: { success: true, archives: [removed] },
    companion_get_active_pet_package: { success: true, active: true, packageSegment: "night-owl@1.0.0", package: look("1.0.0") },
});

/** As if the player had chosen it in the window for files. */
const pick = (content: BlobPart) => async () => {
    const field = await find<HTMLInputElement>("input[type=file]");
    const chosen = new DataTransfer();
    chosen.items.add(new File([content], "look.zip"));
    field.files = chosen.files;
    field.dispatchEvent(new Event("change", { bubbles: true }));
    await find(".failed");
};

const firstTime = { ...state(true), onboarding_tips_state: { generation: 0, keys: [] }, settings_describe_shortcuts: { companionInvokeChat: { combo: "Alt+B" } } };

export default {
    "home for the first time": {
        address: "/",
        answers: firstTime,
        after: () => find(".notice"),
    },
    shown: { address, answers: state(true), after: () => find(".row"), everyScale: true },
    hidden: { address, answers: state(false), after: () => find(".row") },
    "signed out": {
        address,
        answers: { ...state(false), companion_open_native_window: { success: false, reason: "auth_required" } },
        after: async () => {
            await clickOn(".switch")();
            await find(".failed");
        },
    },
    "back in its corner": {
        address,
        answers: { ...state(true), companion_reset_native_window_bounds: { success: true } },
        after: clickOn(".row > .button"),
    },
    "no looks yet": { address, answers: looks([]), after: () => find(".long-choice") },
    looks: { address, answers: all, after: () => find(".long-choice"), everyScale: true },
    "looks, removed ones": { address, answers: all, after: clickOn(".removed-looks > button") },
    "looks, removing one": { address, answers: all, after: clickOn(".long-choice > div:nth-child(2) > .quiet:last-child") },
    "looks, a disabled one chosen": {
        address,
        answers: { ...all, companion_set_active_pet_package: { success: false, reason: "active_selection_package_disabled" } },
        after: async () => {
            await clickOn(".long-choice > div:nth-child(3) > [role=radio]")();
            await find(".failed");
        },
    },
    "looks, the chosen one is damaged": {
        address,
        answers: { ...all, companion_get_active_pet_package: { success: false, reason: "active_selection_package_unavailable" } },
        after: () => find(".failed"),
    },
    "looks, none can be added": {
        address,
        answers: { ...all, companion_install_pet_package: { success: false, reason: "flag_disabled" } },
        after: () => find(".long-choice"),
    },
    "looks, a damaged file": { address, answers: all, after: pick("PK") },
} satisfies Samples;
