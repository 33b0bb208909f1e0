import type { Area } from "../../main/area";

export default {
    pages: {
        "/reminders": () => import("./library"),
        "/reminders/lessons": () => import("./lessons"),
        "/reminders/sharing": () => import("./sharing"),
        "/reminders/last-match": () => import("./last_match"),
    },
    settings: { coach: () => import("./told_settings"), reminders: () => import("./settings") },
} satisfies Area;
