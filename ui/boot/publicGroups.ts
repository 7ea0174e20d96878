import { Auth } from '#containers/auth/auth';
import { ContextMenu } from '#containers/context-menu/context-menu';
import { NoConnection } from '#containers/no-connection/no-connection';
import type { ContainerEntry } from '#core/containers/containerHost';
import { LumetoService } from '#core/service/lumetoService';

/** What everybody gets before anyone has signed in: all that the first screen needs. */
export const publicContainers: ContainerEntry[] = [{ container: NoConnection }, { container: Auth }, { container: ContextMenu }];
export const publicServices = [{ service: LumetoService }];
