import type { Area } from "../../main/area";
import { later } from "../../main/later";

export default {
    settings: { recording: () => import("./settings") },
    home: [{ in: ["match"], column: "notes", order: 20, part: later(() => import("./home")) }],
} satisfies Area;
