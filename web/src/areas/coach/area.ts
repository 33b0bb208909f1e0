import type { Area } from "../../main/area";
import { later } from "../../main/later";

export default {
    settings: { coach: () => import("./settings") },
    home: [{ in: ["match"], column: "notes", order: 10, part: later(() => import("./home")) }],
} satisfies Area;
