/*
 * Brings the whole app up and prepares its end. Settings come first, because reporting and the
 * services after it read them; then old captures are cleaned up, the window opens, and the
 * remaining services start beside each other without holding it up. Most starts go through a
 * helper that logs a failure and carries on. The quit sequence is handed to the shell before the
 * window opens, so a quit during the opening already takes the orderly way.
 */
import { join } from 'node:path';
import { analyticsToken } from './endpoints.ts';
import type { InstanceConfig } from './instance.ts';
import { startLibraryUpkeep } from './lifecycle/library-upkeep.ts';
import { QuitSequence } from './lifecycle/quit.ts';
import { procedures } from './rpc/router.ts';
import { servePort } from './rpc/serve-port.ts';
import { type AppOptions, buildServices, type Services } from './services.ts';
import { serveMediaFiles } from './services/library/media-files/media-file-server.ts';
import { sightLineBridge } from './services/mapcontrol/sight-line-bridge.ts';
import { readMachineSeed } from './services/settings/client-id.ts';
import { watchFirstConnection } from './services/health/first-connection.ts';
import { serveWindowFiles } from './window/window-files.ts';
import { serveTeamStream } from './services/team/online-rooms.ts';
import { createDeepLinkRouter } from './window/deep-links.ts';
import { MainWindow } from './window/main-window.ts';
import { AppTray } from './window/tray.ts';

/** How long a quit waits for a match video, and then for services that don't stop. */
const quitWaitMs = 60_000;
/**
 * Counts once for the stops and once more for the flushes, so services that hang can delay the end
 * by about 4 seconds after a hold.
 */
const stopWaitMs = 2000;

/** The one place that knows the order in which services start and stop. */
export async function startApp(options: AppOptions) {
  const { shell, profile, instance } = options;
  const services = buildServices(options);
  const { log, settings, sessionIgnore, coaching, teamCloud, memoryMonitor, showNotification } = services;
  const { appEvents, analytics, gameWatch, library, matchSaving } = services;
  const capture: typeof analytics.capture = (...event) => analytics.capture(...event);
  const { env } = process;

  await shell.whenReady();
  await settings.start();
  await startReporting(services, instance);
  if (!instance.ownsCapture || !instance.runsBackgroundWork) {
    const onOff = (on: boolean) => (on ? 'on' : 'off');
    log.info(
      `[dev] worktree instance ${instance.label ?? ''}: capture ${onOff(instance.ownsCapture)}, background work ${onOff(instance.runsBackgroundWork)}, profile ${profile}`,
    );
  }
  // What one of them can't cope with would keep the app from opening, today and at every later start.
  const attempt = async (start: () => unknown) => {
    // Awaiting within the try catches a throw as well as a rejected promise. The helper itself
    // therefore doesn't reject, and callers may drop its promise.
    try {
      await start();
    } catch (error) {
      log.error('A service could not start:', error);
    }
  };
  // Awaited, so that the cleaning is over before the game watch below starts.
  if (instance.runsBackgroundWork) await attempt(() => matchSaving.cleanUp({ snapshots: instance.ownsCapture }));
  sessionIgnore.start();
  if (instance.ownsCapture) await attempt(() => gameWatch.start());
  shell.setLoginItem(settings.getSettings().startOnStartup ?? false);

  // `quit` is declared further down. The function may be called only after that line has run;
  // asking from within the constructor would throw.
  const window = new MainWindow({ ...services, instance, isQuitting: () => quit.quitting });
  const tray = new AppTray({
    shell,
    instanceLabel: instance.label,
    sessionIgnore,
    startOnStartup: () => settings.getSettings().startOnStartup ?? false,
    // The system is asked first, and the setting is saved only when it agrees. Otherwise the tray
    // is drawn again from the setting that still holds.
    setStartupBehavior(on) {
      if (shell.setLoginItem(on)) void settings.setSettings({ startOnStartup: on });
      else tray.update();
    },
    showWindow: () => window.show(),
    warn: log.warn,
  });
  // Stand for services that haven't started yet, so a quit during the start finds something to
  // call. The stops look these variables up when they run, and so get the later values.
  let stopWatching = () => {};
  let stopUpkeep = () => {};
  // The stops are begun in their listed order, but none waits for the one before it. A service
  // that needs another one finished first can't rely on its place in the list.
  const quit = new QuitSequence({
    saves: services.matchSaving.saver.inFlight,
    onHold() {
      window.hide();
      tray.holdForSave();
      showNotification({
        kind: 'quit_hold',
        title: 'Saving your match first',
        body: 'Tolvanex closes as soon as the video is saved.',
      });
    },
    onHeld: ({ settled, waitedMs }) => capture('QUIT_HELD_FOR_CAPTURE', { settled, waited_ms: waitedMs }),
    stops: [
      () => stopWatching(),
      () => gameWatch.stop(),
      () => stopUpkeep(),
      () => library.stop(),
      () => services.demos.stop(),
      () => services.artifacts.stop(),
      () => sessionIgnore.stop(),
      () => matchSaving.stop(),
      () => memoryMonitor.stop(),
      () => coaching.shutdown(),
      () => teamCloud.shutdown(),
      () => settings.stop(),
      () => services.windowMemory.settled(),
    ],
    flushes: [() => services.remoteLog.stop(), () => analytics.stop()],
    // Leads back to `mayQuit` through the shell's quit handler, which is how the sequence takes
    // its next step.
    quit: () => shell.quit(),
    log,
    quitWaitMs,
    stopWaitMs,
  });
  shell.onQuit(() => quit.mayQuit());

  await window.open({
    page: serveWindowFiles(join(import.meta.dirname, '../window')),
    media: { 'file-stream': serveMediaFiles(() => library.mediaFolders), 'team-stream': serveTeamStream },
    onPort: (port) => servePort(procedures, port, services, (path, error) => log.error(`${path} failed:`, error)),
    bridge: sightLineBridge,
  });
  tray.update();
  appEvents.on('sessionIgnoreChanged', () => tray.update());
  appEvents.on('settingsUpdated', () => {
    tray.update();
    window.paintTitleBar();
  });

  // Stays undefined in an instance that doesn't capture, and then match saving isn't started below
  // either.
  const gameKnown = instance.ownsCapture ? attempt(() => gameWatch.startMonitor()) : undefined;
  void attempt(() => library.start());
  // Assigned within the attempt: if the upkeep throws, `stopUpkeep` keeps doing nothing and a quit
  // still works.
  void attempt(() => (stopUpkeep = startLibraryUpkeep({ ...services, window, instance })));
  stopWatching = watchFirstConnection({ ...services, capture, now: () => shell.now() });
  // With background work off, a profile or a coach address in the environment still starts both
  // online services. A team address alone starts just the team service.
  const background = instance.runsBackgroundWork || env.TOLVANEX_PROFILE || env.TOLVANEX_COACH_API_URL;
  if (background) void attempt(() => coaching.start());
  if (background || env.TOLVANEX_TEAM_API_URL) void attempt(() => teamCloud.start());
  // Waits for the monitor to have started or failed, as a failure has been logged by then and
  // doesn't stop the saving.
  void gameKnown?.then(() => attempt(() => matchSaving.start(instance)));
  if (instance.runsBackgroundWork) void attempt(() => services.demos.start());
  memoryMonitor.start();
  shell.onDeepLink(
    'tolvanex',
    createDeepLinkRouter({
      pairCoach: (code) => coaching.handleDeepLinkCode(code),
      claimShare: (code) => coaching.handleDeepLinkShareCode(code),
      joinTeam: (code) => teamCloud.handleDeepLinkCode(code),
      warn: log.warn,
    }),
  );
  // From here on a fault in one service must not cost the match that another one is recording.
  for (const event of ['uncaughtException', 'unhandledRejection']) {
    // With a listener on these events Node doesn't end the process. They are added last, so an
    // error in the awaited start above still reaches the caller.
    process.on(event, (error) => log.error('Unexpected failure:', error));
  }
  // Nor must a closed terminal, to which the log goes as well.
  process.stderr.on('error', () => {});
}

/** Online services get to know this install, where the build has their addresses. */
async function startReporting(services: Services, instance: InstanceConfig) {
  const { settings, log, remoteLog, analytics, endpoints, shell } = services;
  // Both reporters are started with this id, so it has to be there before them.
  const clientId = await settings.getClientId(() => readMachineSeed(log));
  remoteLog.start({ address: endpoints.logs, token: analyticsToken(), clientId });
  analytics.start(clientId);
  analytics.capture('APP_SESSION_STARTED', { start_minimized: instance.startMinimized, packaged: shell.packaged });
}
