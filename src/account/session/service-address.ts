import { services } from '../../core/services';
import { readLocalText } from '../../core/storage/local-text';

/** Empty in a deployment without an account service: then nothing of the account shows, and no request goes out. */
export const accountApiBase = (): string => readLocalText('quarl_api_base') || services.account;
