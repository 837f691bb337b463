import { interface as service } from '@jellybrick/dbus-next';

/** Something that other programs may call on the bus. Its class declares its members with `configureMembers`. */
export class BusObject extends service.Interface {
  constructor(name: string) {
    super(name);
    // The package's constructor leaves empty fields, which would hide the declared members.
    delete this.$properties;
    delete this.$methods;
    delete this.$signals;
  }
}
