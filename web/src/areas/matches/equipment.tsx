import { useLayoutEffect, useState } from "preact/hooks";
import { itemName } from "../../shared/items";
import { Picture } from "../../shared/parts";
import { pictureAddress } from "../../shared/pictures";
import { useTexts } from "../../shared/texts";
import * as texts from "./equipment_texts";
import type { MatchPlayer } from "./match_detail";

/** Runes and items, such as those that a player had in the end: pictures where the client has them, else their names. */
export const Equipment = ({ of: { runes, items } }: { of: Pick<MatchPlayer, "runes" | "items"> }) => {
    const t = useTexts(texts);
    const [hasPictures, setHasPictures] = useState<boolean>();
    const all = [
        ...runes.map((id) => ({ of: "rune" as const, id, name: t.runes[id] ?? t.rune })),
        ...items.map((id) => ({ of: "item" as const, id, name: itemName(id) || t.item })),
    ];
    useLayoutEffect(() => {
        void Promise.all(all.map(({ of, id }) => pictureAddress(of, id))).then((urls) => setHasPictures(urls.some(Boolean)));
    }, [[...runes, ...items].join()]);
    if (!hasPictures) return <small class="equipment">{hasPictures === false && all.map(({ name }) => name).join(" · ")}</small>;
    return (
        <span class="equipment">
            {all.map((each) => (
                <Picture {...each} size={28} />
            ))}
        </span>
    );
};
