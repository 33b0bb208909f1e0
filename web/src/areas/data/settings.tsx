import { call } from "../../shared/call";
import { fileSize } from "../../shared/formats";
import { ActionRow, ask } from "../../shared/parts";
import { useTexts } from "../../shared/texts";
import * as texts from "./texts";

interface Removed {
    removedBytes?: number;
}

const clearMatches = async () => {
    const answer = await call<Record<string, unknown>>("settings_clear_local_app_cache");
    const bytes = (part: unknown) => (part as Removed | null)?.removedBytes ?? 0;
    return Object.values(answer).reduce<number>((sum, part) => sum + bytes(part), 0);
};
const clearPictures = () => call<Required<Removed>>("assets_clear_remote_image_cache").then(({ removedBytes }) => removedBytes);

const ClearRow = ({ label, note, loses, clear }: { label: string; note: string; loses: string; clear: () => Promise<number> }) => {
    const t = useTexts(texts);
    const begin = async () => {
        if (!(await ask({ title: t.question(label), text: loses, yes: t.clear, danger: true }))) return undefined;
        const bytes = await clear();
        return bytes ? t.freed(fileSize(bytes)) : t.nothing;
    };
    return <ActionRow label={label} note={note} action={{ text: t.clear, do: begin }} />;
};

export default () => {
    const t = useTexts(texts);
    return (
        <>
            <ClearRow {...t.matches} clear={clearMatches} />
            <ClearRow {...t.pictures} clear={clearPictures} />
        </>
    );
};
