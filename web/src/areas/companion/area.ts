import type { Area } from "../../main/area";
import { later } from "../../main/later";

export default {
    settings: { companion: () => import("./settings") },
    home: [{ in: ["quiet", "lobby"], column: "notes", order: 5, rare: true, part: later(() => import("./home")) }],
} satisfies Area;
