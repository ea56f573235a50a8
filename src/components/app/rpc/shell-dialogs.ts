export type PageNotification = { title: string; body: string };

/** What a shell without dialogs of its own asks of its page. The app's frame may put better ones in their place. */
export const shellDialogs = {
  /** Answers the typed path, or null when the user thought better of it. */
  askFolder: async (title: string, suggestion: string): Promise<string | null> => window.prompt(title, suggestion),

  showError: (title: string, text: string) => window.alert(`${title}\n\n${text}`),

  /** The browser shows it on the desktop, once the user has allowed it. */
  async notify({ title, body }: PageNotification, onClick: () => void) {
    if (Notification.permission === 'default') await Notification.requestPermission();
    const notification = new Notification(title, { body });
    notification.addEventListener('click', () => {
      window.focus();
      onClick();
    });
  },
};
