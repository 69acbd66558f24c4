/** What finding and configuring an engine needs to know of this run of the application. */
export interface EngineRun {
  appVersion: string;
  /** False in a development run. */
  packaged: boolean;
  /** The application's own folder of the user's data. */
  userData: string;
  /** The folder in the user's home that the maker's programs share. */
  shared: string;
  /** The folder of what is shipped beside a packaged application. */
  resources: string;
  /** The root of the source checkout; read only in a development run. */
  repository: string;
  /** The built-in engine's bundle. */
  builtInEngine: string;
  /** The bundled launcher program through which the engine service is started on Windows; null elsewhere. */
  launcher: string | null;
  log(line: string): void;
}

/** An engine that this app can start. */
export interface EngineProgram {
  /** The file that changes with every build: the core jar, or the built-in engine's bundle. */
  file: string;
  builtIn: boolean;
  /** The runtime's executable. */
  command: string;
  build: string | null;
  /** When `file` was last changed, in milliseconds since 1970. */
  changed: number | null;
}
