/** As the server wrote it, without the marks of its format. */
export const formatCardTime = (time: string): string => time.replace('T', ' ').replace(/(\.\d+)?Z$/, '')
