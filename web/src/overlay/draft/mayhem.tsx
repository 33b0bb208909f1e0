import { useState } from "preact/hooks";
import { bestFirst, bestOf } from "../../mayhem/grades";
import type { HeroOffer } from "../../mayhem/heroes";
import { call } from "../../shared/call";
import { championName } from "../../shared/champions";
import { unknown } from "../../shared/formats";
import { useEvent } from "../../shared/hooks";
import { Picture } from "../../shared/parts/picture";
import { useTexts } from "../../shared/texts";
import { CloseButton } from "./close_button";
import { reportInDraft } from "./draft_over";
import * as texts from "./texts";

interface Heroes {
    heroes: NonNullable<HeroOffer["currentHeroes"]>;
    isOffered: boolean;
}

const none: Heroes = { heroes: [], isOffered: true };

/** The champions that the player could take. Heard all the time: they are told before the page knows of the draft. */
export const useHeroes = () => {
    const [heroes, setHeroes] = useState(none);
    useEvent<HeroOffer | null>("tarn:mayhem-overlay-data", (offer) => {
        if (!offer) setHeroes(none); // that draft is over
        if (offer?.presentation !== "overlay_mayhem_draft_heroes") return;
        setHeroes({ heroes: offer.currentHeroes ?? [], isOffered: offer.runtime?.unavailableReason !== "not_offered" });
    });
    return heroes;
};

const gradeOf = ({ display_grade: grade }: Heroes["heroes"][number]) => (grade === "?" ? "" : grade);

const begin = (gesture: "move" | "resize") => (event: PointerEvent) => {
    if (event.button !== 0 || (event.target as Element).closest("button")) return;
    void call("overlay_begin_mayhem_pregame_gesture", { gesture }).catch(reportInDraft);
};

/** The row of the League client by name, the best first: on the row itself there is only room for the grades. */
export const MayhemDraft = ({ heroes, isOffered }: Heroes) => {
    const t = useTexts(texts);
    const best = bestOf(heroes.map(gradeOf).filter(Boolean));
    return (
        <main class="draft">
            <header onPointerDown={begin("move")}>
                <i class="grip" title={t.move} />
                <b>{t.toTake}</b>
                <CloseButton />
            </header>
            {!heroes.length && <p>{t.noneToTake}</p>}
            {!isOffered && <p role="status">{t.gradesNotOffered}</p>}
            <ul class="heroes">
                {heroes
                    .toSorted((one, other) => bestFirst(gradeOf(one), gradeOf(other)))
                    .map((hero) => {
                        const name = championName(hero.id, hero.name);
                        return (
                            <li key={hero.id}>
                                <Picture of="champion" id={hero.id} name={name} />
                                <span>{name}</span>
                                <b class={best && gradeOf(hero) === best ? "best" : undefined}>{gradeOf(hero) || unknown}</b>
                            </li>
                        );
                    })}
            </ul>
            <i class="size-grip" title={t.resize} onPointerDown={begin("resize")} />
        </main>
    );
};
