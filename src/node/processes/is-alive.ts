export function isAlive(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch (error) {
    // It lives, but belongs to somebody else: a game started as administrator.
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
}
