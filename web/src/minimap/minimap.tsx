import { championNamed } from "../shared/champion_keys";
import { percent } from "../shared/formats";
import { type MapPoint, onMap } from "../shared/rift";
import { useTexts } from "../shared/texts";
import * as texts from "./texts";

interface Icon {
    champion?: string;
    confidence?: number;
    estimated?: boolean;
    game_coord?: MapPoint & { xy_valid?: boolean };
}

/** "tarn:ostrel-state": what the program sees of the match, as far as this page shows it. */
export interface Sight {
    raw_hp_state?: { minimap_champions?: Icon[] } | null;
}

/** Testers lay it beside the game's own minimap, to see whether the program reads it right. */
export const Minimap = ({ sight: { raw_hp_state: frame } }: { sight: Sight }) => {
    const t = useTexts(texts);
    const seen = (frame?.minimap_champions ?? []).filter(({ game_coord: at }) => at && at.xy_valid !== false);
    return (
        <main class="minimap">
            {!seen.length && <p>{frame ? t.nothing : t.unavailable}</p>}
            {seen.map(({ champion = "", confidence, estimated, game_coord: at }, i) => (
                <span key={champion || i} class={estimated ? "estimated" : undefined} style={onMap(at!)}>
                    {champion ? championNamed(champion) : "?"}
                    {confidence !== undefined && <small>{percent(confidence)}</small>}
                </span>
            ))}
        </main>
    );
};
