#include "settings/CommandLine.h"

#include "base/TRegistroUsuario.h"
#include "files/folders/TFitxUtils.h"
#include "net/http/HttpTransfer.h"

static constexpr std::string_view kPrototypeSwitch = "/proto";
static int numArguments;
static char** arguments;

bool Ejecuta_CmdLineP(int argc, char** argv) {
    numArguments = argc;
    arguments = argv;
    for (int i = 1; i < argc; ++i)
        if (argv[i] == kPrototypeSwitch) Registro.SetPrototypeMode(true);
    return false;
}

bool GetFiles_CmdLine(VectorS<TStringNomFitx>& files) {
    for (int i = 1; i < numArguments; ++i) {
        if (arguments[i] == kPrototypeSwitch) continue;
        if (arguments[i][0] != '/' && !IsWebAddress(arguments[i])) continue;
        DString nombre(arguments[i], -1, 1);  // a terminal may still use an 8-bit page
        nombre.ChangeCodepage(0);
        const bool exists = TFitxUtils::Verifica_Existencia_Archivo(arguments[i]);
        files.Anyade(exists ? TStringNomFitx(arguments[i]) : TStringNomFitx(nombre));
    }
    return files.Numero() > 0;
}
