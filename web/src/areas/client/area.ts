import type { Area } from "../../main/area";
import { FullscreenNotice } from "./fullscreen_notice";

export default {
    settings: { client: () => import("./settings") },
    home: [{ in: ["quiet", "lobby", "draft", "end"], column: "main", order: 0, rare: true, part: FullscreenNotice }],
} satisfies Area;
