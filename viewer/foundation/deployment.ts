/**
 * The servers and keys of a deployment. The build fills them from environment variables, VITE_VIEWER_ and the
 * name below. An empty one means that there is no such service: nothing is sent to it.
 */
const variables: Record<string, string | undefined> = import.meta.env ?? {}
const setting = (name: string): string => variables[`VITE_VIEWER_${name}`] ?? ''

/** One value for each stage of the services. */
const stages = (name: string) => ({
  dev: setting(`${name}_DEV`),
  stg: setting(`${name}_STG`),
  prod: setting(`${name}_PROD`),
})

export const deployment = {
  /** Scheme and host, like those of the developer API. */
  viewingApi: stages('VIEWING_API'),
  developerApi: stages('DEVELOPER_API'),
  /** Host names of the usage-logging servers. */
  logging: stages('LOGGING_HOST'),
  /** Addresses of the collaboration servers, with their ports. */
  collaboration: { ...stages('COLLABORATION'), shared: setting('COLLABORATION_SHARED') },
  /**
   * Lets the two sides of a direct call find each other, such as "stun:stun.example.com:3478"; several with blanks
   * between them. Without one, calls work within one network.
   */
  iceServers: setting('ICE_SERVERS'),
  /** Host name under which developers open their pages. */
  localHost: setting('LOCAL_HOST'),
  /** Tells where the textures of the shared material libraries lie. */
  materialLibrary: setting('MATERIAL_LIBRARY'),
  analytics: {
    script: setting('ANALYTICS_SCRIPT'),
    /** As in a script's "integrity" attribute. */
    digest: setting('ANALYTICS_DIGEST'),
    key: stages('ANALYTICS_KEY'),
    server: stages('ANALYTICS_SERVER'),
  },
  /** Help pages about WebGL and about file formats. */
  webGLHelp: setting('WEBGL_HELP'),
  formatsHelp: setting('FORMATS_HELP'),
  demoDocument: setting('DEMO_DOCUMENT'),
}

export type Deployment = typeof deployment
