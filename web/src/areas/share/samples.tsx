import { clickOn, never, type Samples } from "../../../gallery/sample";

const phone = (room: object) => ({
    coach_room_get_state: { success: true, room: { status: "idle", enabled: false, shareUrl: "", lastError: "", ...room } },
});
const draft = (room: object) => ({
    share_room_get_state: { success: true, room: { status: "idle", enabled: false, share_url: "", last_error: "", ...room } },
});
const voice = (room: object) => ({
    voice_room_control: { success: true, gameBindingCheck: { status: "checked", conflict: true, conflictCount: 1 } },
    voice_room_status: { success: true, room: { status: "idle", enabled: false, shareUrl: "", lastError: "", shortcut: "X", ...room } },
});
const rooms = (ofPhone: object, ofDraft: object, ofVoice: object = {}) => ({ rooms_offered: { success: true, offered: true }, ...phone(ofPhone), ...draft(ofDraft), ...voice(ofVoice) });
const read = { status: "active", enabled: true, shareUrl: "https://share.example/voice/3KD8", shareCode: "3KD8", viewerCount: 1, recording: true };
const shown = { enabled: true, shareUrl: "https://share.example/phone/7KQ2" };
const followed = {
    status: "active",
    enabled: true,
    share_url: "https://share.example/draft/9QX4",
    share_code: "9QX4",
    room_name: "Scrims",
    viewer_count: 3,
    expires_at: 1_750_000_000,
    access_required: true,
};

export default {
    off: { address: "/share", answers: rooms({}, {}) },
    "being made": { address: "/share", answers: rooms({ status: "creating" }, { status: "creating" }, { status: "creating" }) },
    open: { address: "/share", answers: rooms({ ...shown, status: "active" }, followed, read), everyScale: true },
    "in trouble": {
        address: "/share",
        answers: rooms(
            { ...shown, status: "reconnecting", lastError: "手机内容同步失败，请检查网络后重试" },
            { ...followed, status: "error", last_error: "房间同步失败" },
        ),
    },
    "lines alone": { address: "/share", answers: rooms({}, { status: "creating" }, { ...read, lastError: "没有听清，请再说一次" }) },
    over: { address: "/share", answers: rooms({ status: "ended" }, { status: "expired" }) },
    "not offered": { address: "/share", answers: { ...rooms({}, {}), rooms_offered: { success: true, offered: false } } },
    "not offered at the click": {
        address: "/share",
        answers: { ...rooms({}, {}), coach_room_create: { success: false, code: "not_offered", error: "暂时无法确认手机同步是否可用" } },
        after: clickOn("main .button.main"),
    },
    loading: { address: "/share", answers: { rooms_offered: { success: true, offered: true }, coach_room_get_state: never, share_room_get_state: never, voice_room_status: never } },
} satisfies Samples;
