import { clickOn, never, type Samples } from "../../../gallery/sample";

const phone = (room: object) => ({
    coach_room_get_state: { success: true, room: { status: "idle", enabled: false, shareUrl: "", lastError: "", ...room } },
});
const shown = { enabled: true, shareUrl: "https://share.example/phone/7KQ2" };

export default {
    off: { address: "/share", answers: phone({}) },
    "phone being made": { address: "/share", answers: phone({ status: "creating" }) },
    "phone shows": { address: "/share", answers: phone({ ...shown, status: "active" }) },
    "phone reconnects": {
        address: "/share",
        answers: phone({ ...shown, status: "reconnecting", lastError: "手机内容同步失败，请检查网络后重试" }),
    },
    "phone after the match": { address: "/share", answers: phone({ status: "ended" }) },
    "not offered": {
        address: "/share",
        answers: { ...phone({}), coach_room_create: { success: false, code: "not_offered", error: "暂时无法确认手机同步是否可用" } },
        after: clickOn("main .button.main"),
    },
    loading: { address: "/share", answers: { coach_room_get_state: never } },
} satisfies Samples;
