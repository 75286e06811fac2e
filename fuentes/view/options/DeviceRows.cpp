// Rows of ports, devices and accounts.
#include "commands/Commands.h"
#include "frames/shell/MainWindow.h"
#include "settings/TConfig.h"
#include "view/options/SpecialRows.h"

static void Dispositivos(VectorS<DString>& nombres) {
    Config->Com.TrackLog_SyncDevices.d_str().Separa_En_Palabras_SinEspacios(",;", nombres);
}

static bool ChangeDevice(TCampoConfigRaro& f, TValCampo& val, DString&) {
    VectorS<DString> nombres;
    Dispositivos(nombres);
    if (const int i = f.numero - ROW_FirstSyncDevice; nombres.Existe(i))
        nombres[i] = val.texto;
    else
        nombres.Anyade(val.texto);
    DString todos;
    for (const DString& n : nombres)
        if (n.strlen()) (todos.strlen() ? todos << ";" : todos) << n;
    Config->Com.TrackLog_SyncDevices = todos;
    return true;
}

// A cleared name logs the user out.
static OptionRow Count(const char* servicio) {
    return {nullptr,
            [=](TCampoConfigRaro& f, TValCampo& val, bool) {
                f.GetLoginCredentials(servicio, val.texto);
                return true;
            },
            [=](TCampoConfigRaro& f, TValCampo& val, DString&) {
                DString usuario;
                if (!val.texto.strlen() && f.GetLoginCredentials(servicio, usuario) && MainWindow)
                    MainWindow->Ejecuta_Comanda(CMD_SignOut, servicio);
                return true;
            },
            nullptr};
}

void DeviceRows(OptionRows& filas) {
    AddPortRows(filas);
    filas[ROW_EllipsoidAltitude] = {nullptr,
                                    [](TCampoConfigRaro& f, TValCampo& val, bool) {
                                        val.valor = Config->puertos[f.aux].ellipsoidAltitude;
                                        return true;
                                    },
                                    [](TCampoConfigRaro& f, TValCampo& val, DString&) {
                                        const bool ellipsoid = val.valor != 0;
                                        Config->puertos[f.aux].ellipsoidAltitude = ellipsoid;
                                        Config->Com.Usa_Altura_Elipsoidal = ellipsoid;
                                        Config->puertos.Guarda();
                                        return true;
                                    },
                                    nullptr};
    filas[ROW_CloudAccount] = Count("Dropbox");
    filas[ROW_MakerAccount] = Count("MyDruvel");
    filas[ROW_FriendsAccount] = Count("Amigos");
    for (int n = ROW_FirstSyncDevice; n <= ROW_LastSyncDevice; n++)
        filas[n] = {[](TCampoConfigRaro&, auto& lista) {
                        OptionHooks.Dispositivos(lista);
                        return lista.Numero() > 0;
                    },
                    [](TCampoConfigRaro& f, TValCampo& val, bool) {
                        VectorS<DString> nombres;
                        Dispositivos(nombres);
                        if (const int i = f.numero - ROW_FirstSyncDevice; nombres.Existe(i))
                            val.texto = nombres[i];
                        return true;
                    },
                    ChangeDevice, [] { return bool(OptionHooks.Dispositivos); }};
}
