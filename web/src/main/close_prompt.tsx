import { useLayoutEffect, useRef, useState } from "preact/hooks";
import { useEvent } from "../shared/hooks";
import { native } from "../shared/native";
import { useTexts } from "./texts";

interface Request {
    requestId: number;
    trayAvailable: boolean;
}

/** Asks what closing the window should mean. When this page doesn't say in time that it asks, the program does. */
export const ClosePrompt = () => {
    const texts = useTexts();
    const [request, setRequest] = useState<Request | null>(null);
    const dialog = useRef<HTMLDialogElement>(null);

    useEvent<Request>("tarn:main-close-requested", async (asked) => {
        const { requestId } = asked;
        const { accepted } = await native.invoke<{ accepted: boolean }>("window_close_prompt_ack", { requestId });
        if (accepted) setRequest(asked);
    });
    useLayoutEffect(() => {
        if (request) dialog.current!.showModal();
    }, [request]);
    if (!request) return null;

    const choose = async (choice: "minimize" | "exit" | "cancel") => {
        await native.invoke("window_close_prompt_resolve", { requestId: request.requestId, choice });
        setRequest(null);
    };
    return (
        <dialog ref={dialog} onCancel={(event) => (event.preventDefault(), choose("cancel"))}>
            <h2>{texts.closeTitle}</h2>
            <p>{request.trayAvailable ? texts.closeToTray : texts.closeToTaskbar}</p>
            <menu>
                <button onClick={() => choose("cancel")}>{texts.cancel}</button>
                <button onClick={() => choose("exit")}>{texts.quit}</button>
                <button class="main" autofocus onClick={() => choose("minimize")}>
                    {texts.minimise}
                </button>
            </menu>
        </dialog>
    );
};
