#include "settings/CommandLine.h"

#include "base/TRegistroUsuario.h"
#include "net/http/HttpTransfer.h"

static constexpr std::string_view kPrototypeSwitch = "/proto";
static int num_argumentos;
static char** argumentos;

bool Ejecuta_CmdLineP(int argc, char** argv) {
    num_argumentos = argc;
    argumentos = argv;
    for (int i = 1; i < argc; ++i)
        if (argv[i] == kPrototypeSwitch) Registro.SetModoProto(true);
    return false;
}

bool GetFiles_CmdLine(VectorS<TStringNomFitx>& ficheros) {
    for (int i = 1; i < num_argumentos; ++i) {
        if (argumentos[i] == kPrototypeSwitch) continue;
        if (argumentos[i][0] != '/' && !IsWebAddress(argumentos[i])) continue;
        DString nombre(argumentos[i], -1, 1);  // a terminal may still use an 8-bit page
        nombre.ChangeCodepage(0);
        ficheros.Anyade(TStringNomFitx(nombre));
    }
    return ficheros.Numero() > 0;
}
