#include "online/tracking/TProtocolo_VTR_Broadcast.h"

#include <unordered_set>

#include "base/TRegistroUsuario.h"
#include "elements/fields/Fields.h"

void TProtocolo_VTR_Broadcast::Set_Canal(const DString& name) {
    SetChannel(name.strlen() ? DString("X") << int(CAMPO_FleetChannel) << "=" << name : DString());
}

DString TProtocolo_VTR_Broadcast::GetStrLoginVTR() const {
    DString login, machine, code;
    Registro.GetDatosLogin(login, machine);
    String_to_Cod5Str(login << "&" << machine << "&" << VERSION_PROGRAMA_PC, code);
    return DString("?login=BROADCAST&register=") << code;
}

bool TProtocolo_VTR_Broadcast::Pregunta_Datos_Actual(TVecDatosGPSActual& fixes, TPuertoCom& port,
                                                     bool markOnly, TErrorPr& error,
                                                     TEventoGPSMonitor& monitor) {
    if (!TProtocolo_VTR::Pregunta_Datos_Actual(fixes, port, markOnly, error, monitor)) return false;
    if (markOnly) return true;
    TTempsUTC oldest;
    oldest.Set_Ahora();
    oldest -= TDifTemps(kOldestSeconds);
    DropOld(fixes, oldest);
    return !monitor.Cancelled();
}

void TProtocolo_VTR_Broadcast::DropOld(TVecDatosGPSActual& fixes, const TTempsUTC& oldest) {
    std::vector<std::unique_ptr<TDatosGPSActual>> fresh, old;
    for (int i = 0; i < fixes.Numero(); i++) {
        auto copy = std::make_unique<TDatosGPSActual>(std::move(fixes[i]));
        (copy->Hora < oldest ? old : fresh).push_back(std::move(copy));
    }
    if (fresh.empty()) fresh.push_back(std::move(old.front())), old.erase(old.begin());

    std::unordered_set<std::string> mobiles;
    for (const auto& fix : fresh) mobiles.insert(fix->Id_Movil.c_str());
    fixes.Vacia();
    fixes.Ultimo() = std::move(*fresh.front());
    for (size_t i = 1; i < fresh.size(); i++) fixes.Anyade(fresh[i].release());
    for (auto& fix : old)
        if ((fix->Atributos.strlen() || fix->Mensaje.strlen()) && mobiles.contains(fix->Id_Movil.c_str()))
            fixes.Anyade(fix.release());
}
