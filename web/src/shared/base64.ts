export const base64Of = (data: Blob) =>
    new Promise<string>((done, fail) => {
        const reader = new FileReader();
        reader.onload = () => done((reader.result as string).replace(/^.*?,/, ""));
        reader.onerror = () => fail(reader.error);
        reader.readAsDataURL(data);
    });
