import type { Area } from "../../main/area";
import { later } from "../../main/later";
import { HomeRanks, LastResults, LatestMatches } from "./home";

export default {
    pages: {
        "/matches": () => import("./list"),
        "/matches/recorded": () => import("./recorded"),
        "/matches/:id/minutes": () => import("./minutes_page"),
        "/matches/:id/players": () => import("./match"),
    },
    home: [
        { in: ["quiet", "lobby", "end"], column: "main", order: 20, part: LatestMatches },
        { in: ["lobby"], column: "notes", order: 20, part: HomeRanks },
        { in: ["quiet", "lobby", "end"], column: "notes", order: 30, part: LastResults },
        { in: ["draft"], column: "main", order: 10, part: later(() => import("./build")) },
        { in: ["draft", "match"], column: "main", order: 20, part: later(() => import("./players")) },
    ],
} satisfies Area;
