// Rows of ports, devices and accounts.
#include "commands/Commands.h"
#include "frames/shell/MainWindow.h"
#include "settings/TConfig.h"
#include "view/options/SpecialRows.h"

// Splits one text setting into a name for each synchronised device, and fills the table with rows
// that read and change devices, ports and accounts. A device row finds its name by position, its
// number less ROW_FirstSyncDevice, and splits the setting anew each time, so no list is kept
// between calls. A change joins the names again and stores the whole text. The altitude row writes
// to its port and saves the ports at once. An account row shows the user's name, and does
// something on a change only when that name is cleared.
static void Devices(VectorS<DString>& names) {
    Config->Com.TrackLog_SyncDevices.d_str().Separa_En_Palabras_SinEspacios(",;", names);
}

static bool ChangeDevice(TCampoConfigRaro& f, TValCampo& val, DString&) {
    VectorS<DString> names;
    Devices(names);
    // A row beyond the end adds its name at the end, not at its own place: with one device stored,
    // a name typed in the third row appears in the second.
    if (const int i = f.numero - ROW_FirstSyncDevice; names.Existe(i))
        names[i] = val.texto;
    else
        names.Anyade(val.texto);
    DString all;
    // Empty names are dropped while joining, which is how a device is removed. Clearing the first
    // of "A;B" leaves "B", which then moves up to the first row.
    for (const DString& n : names)
        if (n.strlen()) (all.strlen() ? all << ";" : all) << n;
    Config->Com.TrackLog_SyncDevices = all;
    return true;
}

// A cleared name logs the user out.
static OptionRow Count(const char* service) {
    // The lambdas keep the pointer service, not a copy of its text, so it must last as long as the
    // rows do; the string literals passed below do.
    return {nullptr,
            [=](TCampoConfigRaro& f, TValCampo& val, bool) {
                f.GetLoginCredentials(service, val.texto);
                return true;
            },
            [=](TCampoConfigRaro& f, TValCampo& val, DString&) {
                DString user;
                // The order matters: the stored login is asked for only when the text is empty,
                // and the command is sent only if there is a login and a window to take it.
                if (!val.texto.strlen() && f.GetLoginCredentials(service, user) && MainWindow)
                    MainWindow->Ejecuta_Comanda(CMD_SignOut, service);
                return true;
            },
            nullptr};
}

void DeviceRows(OptionRows& rows) {
    AddPortRows(rows);
    rows[ROW_EllipsoidAltitude] = {nullptr,
                                   [](TCampoConfigRaro& f, TValCampo& val, bool) {
                                       val.valor = Config->puertos[f.aux].ellipsoidAltitude;
                                       return true;
                                   },
                                   [](TCampoConfigRaro& f, TValCampo& val, DString&) {
                                       // One choice goes to two settings, the port's own and a
                                       // general one, so the general one follows whichever port
                                       // was changed last.
                                       const bool ellipsoid = val.valor != 0;
                                       Config->puertos[f.aux].ellipsoidAltitude = ellipsoid;
                                       Config->Com.Usa_Altura_Elipsoidal = ellipsoid;
                                       Config->puertos.Guarda();
                                       return true;
                                   },
                                   nullptr};
    rows[ROW_CloudAccount] = Count("Dropbox");
    rows[ROW_MakerAccount] = Count("MyDruvel");
    rows[ROW_FriendsAccount] = Count("Amigos");
    for (int n = ROW_FirstSyncDevice; n <= ROW_LastSyncDevice; n++)
        rows[n] = {[](TCampoConfigRaro&, auto& values) {
                       // The names come from a hook. It is called here without a test; the fourth
                       // function of the row tells whether it is set.
                       OptionHooks.Devices(values);
                       return values.Numero() > 0;
                   },
                   [](TCampoConfigRaro& f, TValCampo& val, bool) {
                       VectorS<DString> names;
                       Devices(names);
                       if (const int i = f.numero - ROW_FirstSyncDevice; names.Existe(i))
                           val.texto = names[i];
                       return true;
                   },
                   ChangeDevice, [] { return bool(OptionHooks.Devices); }};
}
