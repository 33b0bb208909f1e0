/** Why the player wasn't heard or understood. Who hears him has words of his own for what the player has to do then. */
export const zh = {
    noMicrophone: "没有找到麦克风。",
    microphoneTaken: "麦克风无法使用，可能被其他程序占用。",
    voice_input_busy: "麦克风正在被语音房间使用。",
    unclear: "没有听清，请再说一次。",
    recognitionNotStarted: "语音识别没有启动，请稍后再试。",
    englishNotStarted: "英语识别没有启动，请稍后再试。",
    recognitionFailed: "语音识别出错了，请再说一次。",
    detectorNotFetched: "自动听还缺一个小组件，下载没有成功。",
    detectorNotSaved: "自动听还缺一个小组件，没能保存。请检查磁盘空间。",
    detectorDamaged: "自动听还缺一个小组件，下载的文件已损坏。",
    detectorNotStarted: "自动听没有启动，请稍后再试。",
};

export const en: typeof zh = {
    noMicrophone: "No microphone found.",
    microphoneTaken: "The microphone can't be used. Another program may have it.",
    voice_input_busy: "The voice room is using the microphone.",
    unclear: "That wasn't clear. Please say it again.",
    recognitionNotStarted: "Speech recognition didn't start. Please try again later.",
    englishNotStarted: "Recognition of English didn't start. Please try again later.",
    recognitionFailed: "Speech recognition failed. Please say it again.",
    detectorNotFetched: "Listening without a key needs a small download, which failed.",
    detectorNotSaved: "Listening without a key needs a small download, which can't be saved. Check the space on your disk.",
    detectorDamaged: "Listening without a key needs a small download, which arrived damaged.",
    detectorNotStarted: "Listening without a key didn't start. Please try again later.",
};
