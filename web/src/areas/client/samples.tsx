import { clickOn, find, refused, type Samples } from "../../../gallery/sample";

const riot = "C:\\Riot Games\\League of Legends";
const wegame = "D:\\WeGameApps\\英雄联盟\\LeagueClient";
const two = {
    candidates: [
        { path: riot, selected: false, isRunning: true, recommended: true },
        { path: wegame, selected: false, isRunning: false, recommended: false },
    ],
};
const rows = () => find(".row");
const chosen = (pathOverride: string, code = "ok") => ({ mode: "auto", pathOverride, pathValidation: { code } });
const blocked = { windowMode: "fullscreen", exclusiveFullscreenNoticeKind: "postgame", exclusiveFullscreenCaptureBlockedAtMs: 1 };

const running = (...regions: string[]) => ({ clients: regions.map((region, index) => ({ id: `${index}`, region, selected: false })) });

export default {
    "several clients run": {
        address: "/settings/client",
        after: rows,
        answers: { runtime_list_lcu_clients: running("EUW", "CN", "EUW"), runtime_get_lcu_diagnostic: { status: "ambiguous_client" } },
    },
    "the chosen client has gone": {
        address: "/settings/client",
        answers: {
            runtime_list_lcu_clients: running("UNKNOWN"),
            runtime_get_lcu_diagnostic: { status: "selection_required" },
            runtime_select_lcu_client: refused("lcu_selection_expired"),
        },
        after: clickOn(".long-choice button"),
    },
    "nothing found": { address: "/settings/client", after: rows },
    "several clients": {
        address: "/settings/client",
        everyScale: true,
        after: rows,
        answers: {
            settings_list_lcu_install_candidates: two,
            settings_get_lcu_region_mode: chosen(wegame),
            settings_get_mayhem_ocr_status: { windowMode: "borderless" },
        },
    },
    "a folder that is gone": {
        address: "/settings/client",
        after: rows,
        answers: {
            settings_list_lcu_install_candidates: two,
            settings_get_lcu_region_mode: chosen("E:\\Old games\\League", "path-not-found"),
        },
    },
    "the window's mode during a match": {
        address: "/settings/client",
        answers: {
            settings_get_mayhem_ocr_status: { windowMode: "windowed" },
            settings_set_game_window_mode: refused("game_in_progress"),
        },
        after: clickOn('[aria-label="Game window"] button, [aria-label="游戏窗口"] button'),
    },
    "a match that the coach couldn't see": { address: "/", answers: { settings_get_mayhem_ocr_status: blocked } },
} satisfies Samples;
