/** No payment leaves the app yet, so none has to be asked about on return. */
export async function resumePendingPayment(): Promise<void> {}

/** The app goes to the background: an answer still on its way belongs to the time before. */
export function invalidatePaymentResume(): void {}
