import { call } from "../../shared/call";
import { Await, Button, LinkToShare, Notice, Section, State } from "../../shared/parts";
import { source } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import { useRoomAttempts } from "./attempts";
import * as texts from "./texts";

interface PhoneRoom {
    status: "idle" | "creating" | "active" | "syncing" | "reconnecting" | "stopping" | "ended" | "error";
    /** With a link in it, whatever the status: there is something to stop. */
    enabled: boolean;
    shareUrl: string;
    lastError: string;
}

const phoneRoom = source({
    ask: async () => (await call<{ room: PhoneRoom }>("coach_room_get_state")).room,
    event: "tarn:coach-room-state",
    brings: "value",
});

const Room = ({ room }: { room: PhoneRoom }) => {
    const t = useTexts(texts);
    const { attempt, busy, isOffered, refusal } = useRoomAttempts();
    if (!isOffered) return <State kind="empty" text={t.notOffered} />;
    const problem = refusal ?? room.lastError;
    if (room.status === "creating") return <State kind="loading" text={t.creating} />;
    if (room.enabled)
        return (
            <>
                {problem && <Notice tone="warning" text={room.status === "reconnecting" ? t.phone.reconnecting(problem) : problem} />}
                <LinkToShare url={room.shareUrl} />
                <p class="room-note">{t.phone.whoSees}</p>
                <Button disabled={busy || room.status === "stopping"} do={() => attempt(() => call("coach_room_stop"))}>
                    {t.stop}
                </Button>
            </>
        );
    return (
        <>
            {problem && <Notice tone="bad" text={problem} />}
            <p class="room-note">{room.status === "ended" ? t.phone.ended : t.phone.what}</p>
            <Button main disabled={busy} do={() => attempt(() => call("coach_room_create", { payload: {} }))}>
                {t.phone.open}
            </Button>
        </>
    );
};

/** The coach on the player's phone, while he plays on this machine. */
export const Phone = () => {
    const t = useTexts(texts);
    return (
        <Section title={t.phone.title}>
            <Await of={phoneRoom}>{(room) => <Room room={room} />}</Await>
        </Section>
    );
};
