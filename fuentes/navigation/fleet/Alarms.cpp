// The fleet's alarms, and the fields that it answers itself.
#include <cmath>

#include "base/DecimalMark.h"
#include "devices/TListaProtocolos.h"
#include "elements/fields/FieldFormat.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "files/translations/TIdiomaDef.h"
#include "navigation/mobile/MobileParts.h"
#include "navigation/services/TThreadPitidos.h"
#include "online/tracking/TProtocolo_VTR.h"

namespace {

constexpr int kFirstBelievedYear = 2009;

bool AnswerSpan(TValCampo& value, TDifTemps span) {
    value.valor = span;
    span.A_str_Hora(value.texto, true, true, true, false);
    return true;
}

bool AnswerCount(TValCampo& value, int count) {
    value.valor = count;
    value.texto = count;
    return true;
}

bool AnswerClock(TEnumCampo field, TValCampo& value) {
    const TTempsLocal now = UtcNow();
    DString time = "--:--", date = "---- -- --";
    // Before that year the clock counts as not set and the dashes stay, though valor still gets
    // the seconds.
    if (now.Anyo >= kFirstBelievedYear)
        now.A_str_Hora(time, true, true, false, false), now.A_Str_aaaa_mm_dd(date);
    value.valor = now.Segs1970();
    value.texto = field == CAMPO_Clock ? time : field == CAMPO_NavDate ? date : time << " " << date;
    return true;
}

// 0.027 nm, though elsewhere so short a way is told in metres.
DString WayIn(TEnumUnidades unit, double metres) {
    // Metres and feet are rounded to whole numbers, other units to three decimals: 50 m are
    // 0.026998 nm, times 1000 rounds to 27, and so 0.027.
    const double parts = unit == UNI_Metre || unit == UNI_Foot ? 1 : 1000;
    const double n = Unidades.Convierte(metres, MAG_Distance, UNI_Metre, unit);
    DString text = WithDecimalMark(DString().Dsprintf("%.10g", std::round(n * parts) / parts));
    return text << " " << Unidades.Nombre_Unidad(unit);
}

}  // namespace

void TControlFlota::ReadAlarms() {
    // Must be set before the loop: Busca_o_Crea_Alarma goes through Alarms(), which would
    // otherwise call ReadAlarms again without end.
    alarmsRead_ = true;
    alarms_.Vacia();
    const auto& live = Config->TiempoReal;
    const DString list = live.Predefined_Alarms.d_str() << "," << live.Activated_Alarms.d_str();
    const TPalabrasStr fields(list, ", ");
    // A field that stands in both lists gets one alarm, since the second time it is found.
    for (int i = 0; i < fields.Numero; i++) Busca_o_Crea_Alarma(TEnumCampo(std::atoi(fields[i])));
}

TListaAlarmas& TControlFlota::Alarms() {
    if (!alarmsRead_) ReadAlarms();
    return alarms_;
}

TAlarmaCampo* TControlFlota::Busca_Alarma(TEnumCampo field) {
    for (TAlarmaCampo& alarm : Alarms().alarms)
        if (alarm.field == field) return &alarm;
    return nullptr;
}

TAlarmaCampo& TControlFlota::Busca_o_Crea_Alarma(TEnumCampo field) {
    if (TAlarmaCampo* found = Busca_Alarma(field)) return *found;
    // The search above has already had the configured lists read if they weren't, so the new alarm
    // is added to a filled list and isn't cleared by a first reading later.
    auto alarm = std::make_unique<TAlarmaCampo>(TAlarmaCampo::kSection, &alarms_);
    alarm->LeeConfig(field);
    return alarms_.alarms[alarms_.alarms.Anyade(alarm.release())];
}

TAlarmaCampo& TControlFlota::OwnAlarm(TEnumCampo field) {
    const auto found = std::ranges::find(ownAlarms_, field, &TAlarmaCampo::field);
    if (found != ownAlarms_.end()) return *found;
    // These alarms take nothing from the settings and stay out of Alarms(), so ArmedAlarms doesn't
    // list them, but CheckAlarms and the reset include them.
    TAlarmaCampo& alarm = ownAlarms_.emplace_back(TAlarmaCampo::kSection, &alarms_);
    alarm.field = field;
    return alarm;
}

void TControlFlota::Comprobar_Alarma(TEnumCampo field, TValCampo& value, bool metric, bool notify) {
    if (TAlarmaCampo* const alarm = Busca_Alarma(field)) Check(*alarm, value, metric, notify);
}

void TControlFlota::Check(TAlarmaCampo& alarm, TValCampo& value, bool metric, bool notify) {
    // A missing value is not compared with limits. An alarm with onIncrease goes on to Verifica
    // even then.
    if (value.texto == kNoValue && !alarm.onIncrease) return alarm.ValueGone();
    // Verifica needs international units, so a value that was asked for in the user's units is
    // converted first.
    const double number = metric ? value.valor : InInternationalUnit(alarm.field, value);
    value.alarma = alarm.Verifica(number);
    if (!notify) return;
    // The sign of value.alarma tells the side: positive is above the maximum. When no new notice
    // is due, an alert told recently enough has its texts renewed, even if the value is back
    // within its limits.
    if (value.alarma && alarm.IsDue())
        Notify(alarm, value.alarma > 0);
    else if (alarm.popupOn && alarm.WasToldWithin(Config->TiempoReal.PopupWake_Alert))
        Show(alarm, [this](auto... texts) { document_.FollowAlert(texts...); });
}

void TControlFlota::CheckAlarms(Mobile& mobile) {
    if (&mobile != MovilSeleccionado()) return;
    if (mobile.EsPrimario()) mobile.KeepLapAlarms();
    const auto check = [&](TAlarmaCampo& alarm) {
        if (!alarm.HasLimit() && !alarm.onIncrease) return;
        TValCampo value;
        TParamsRetValCampo metric{.internacional = true};
        // The mobile is asked directly. Going through the fleet's own Retorna_Val_Campo_Global2
        // would run Comprobar_Alarma and check a listed alarm twice.
        if (mobile.Retorna_Val_Campo_Global2(alarm.field, value, metric))
            Check(alarm, value, true, true);
        else
            alarm.ValueGone();
    };
    for (TAlarmaCampo& alarm : Alarms().alarms) check(alarm);
    for (TAlarmaCampo& alarm : ownAlarms_) check(alarm);
}

void TControlFlota::Reset_Todas_Alarmas() {
    for (TAlarmaCampo& alarm : Alarms().alarms) alarm.Rearm();
    for (TAlarmaCampo& alarm : ownAlarms_) alarm.Rearm();
}

void TControlFlota::Show(const TAlarmaCampo& alarm,
                         const std::function<void(const char*, const char*, const char*)>& show) {
    Mobile* const mobile = MovilSeleccionado();
    if (!mobile) return;
    TValCampo value;
    // The value is asked for twice: here as the user reads it, for the texts, and below in
    // international units, to compare it with the limits. The unit shown must be kept before the
    // second call reuses value.
    mobile->Retorna_Val_Campo_Global1(alarm.field, value, false, true);
    DString name, number = value.texto, unit;
    Nombre_Campo(alarm.field, name, 1);
    value.texto.Separa_en_Dos_Por(number, unit, ' ');
    const auto unitShown = TEnumUnidades(value.unidad);
    TParamsRetValCampo metric{.internacional = true};
    mobile->Retorna_Val_Campo_Global2(alarm.field, value, metric);
    const bool above = alarm.maximumOn && value.valor > alarm.maximum;
    // The maximum goes first if both are passed. A distance of 30 m with a minimum of 50 m leaves
    // number "30" and makes unit "m (Minimum: 50 m)".
    if (above || (alarm.minimumOn && value.valor < alarm.minimum)) {
        TValCampo limit;
        const TEnumCampo which = above ? CAMPO_AlarmMaximumValue : CAMPO_AlarmMinimumValue;
        const_cast<TAlarmaCampo&>(alarm).Retorna_Val_Campo_Global2(which, limit, metric);
        TParamsRetValCampo shown{.con_unidad = true};
        limit.unidad = unitShown;  // of the value beside it
        if (IsNavigationDistance(alarm.field) && unitShown > UNI_None)
            limit.texto = WayIn(unitShown, limit.valor);
        else
            mobile->Prepara_String_Campo(alarm.field, limit, shown);
        const char* const maximum = PtrIdiomaDef->DudazUZI[87];  // "Maximum"
        const char* const minimum = PtrIdiomaDef->DudazUZI[88];  // "Minimum"
        unit << " (" << (above ? maximum : minimum) << ": " << limit.texto << ")";
    }
    show(name, number, unit);
}

void TControlFlota::Notify(TAlarmaCampo& alarm, bool above) {
    if (alarm.soundOn && TThreadPitidos::FindSound(alarm.sound).strlen())
        ThreadPitidos->Ejecuta_WAV(alarm.sound, WAV_Alarm);

    // The popup also needs a PopupWake_Alert other than zero and an active fleet. Sound and
    // command don't depend on it, so an alarm may do any mix of the three.
    const bool shows = alarm.popupOn && Config->TiempoReal.PopupWake_Alert && EsActivo();
    const bool runs = alarm.command != TAlarmaCampo::kNoCommand;
    if (shows) Show(alarm, [&](auto... texts) { document_.AlertPopup(texts..., above); });
    if (runs && onCommand) onCommand(alarm.command, DString() << int(alarm.field));
}

// ---- Fields

// Those that the user has set: the program's own, as that of the arrival, he knows of otherwise.
DString TControlFlota::ArmedAlarms() {
    // The alarm on the distance to the route is left out when the own mobile has no route or isn't
    // navigating. Without an own mobile it is listed.
    const bool followsLine = !own_ || (own_->Ruta_Nav && own_->Navegacion_Activada());
    DString list, name;
    for (const TAlarmaCampo& alarm : Alarms().alarms) {
        if (!alarm.HasLimit() || (alarm.field == CAMPO_NavDistanceToRoute && !followsLine)) continue;
        Nombre_Campo(alarm.field, name);
        list << name << "\r\n";
    }
    return list.strlen() ? list : DString(PtrIdiomaDef->MovingMap[12]);  // "No alarms"
}

// How far the partner is ahead.
bool TControlFlota::PartnerField(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) {
    const Mobile* const partner = MovilVirtualPartner();
    if (!partner || own_->Dist_Ruta < 0) return false;
    // CAMPO_NavMadeDistVc is the partner's own distance and needs no fix here. The other two
    // compare with the user's position, so without a fix they show dashes.
    if (field != CAMPO_NavMadeDistVc && !own_->HasFix()) return value.texto = kNoValue, true;
    const auto* track = dynamic_cast<const TVolGPS*>(own_->Ruta_Nav.get());
    if (field == CAMPO_NavTimeToPartner && !(track && track->NumeroPuntos())) return false;
    // Positive means that the partner leads: at 1200 against 1000 the distance is 200. The time is
    // what the track took between those two positions, hence the check for points above.
    value.valor = field == CAMPO_NavMadeDistVc ? partner->Dist_Ruta
                  : field == CAMPO_NavDistanceToPartner
                      ? partner->Dist_Ruta - own_->Dist_Ruta
                      : track->Duracion_Entre_Posiciones(own_->Dist_Ruta, partner->Dist_Ruta).segs;
    Prepara_String_Campo(field, value, p);
    return true;
}

bool TControlFlota::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) {
    const TDatosGPSActual& gps = GpsRecord();
    switch (int(field)) {
        case CAMPO_SatellitesInView:
            return value.texto = DString(gps.Satelites) << gps.Texto_GSA, true;
        case CAMPO_Clock:
        case CAMPO_NavDate:
        case CAMPO_DateAndTime:
            return AnswerClock(field, value);
        case CAMPO_LiveSatellites:
            // Without data the count is 0 whatever the record still holds, and a negative count is
            // shown as 0 too.
            return AnswerCount(value,
                               gps.Estado == TDatosGPSActual::kNoData ? 0 : std::max(gps.NumSatelites, 0));
        case CAMPO_NavDistanceToPartner:
        case CAMPO_NavTimeToPartner:
        case CAMPO_NavMadeDistVc:
            return PartnerField(field, value, p);
        case CAMPO_NavGpsStat:
            return AnswerCount(value, GetEstadoGPS());
        case CAMPO_NavChronometer:
            // The chronometer is brought up to date first, so that the span is that of this
            // moment.
            Actualiza_Cronometro();
            return AnswerSpan(value, chronometer_.Seconds());
        case CAMPO_FriendsState:
            return AnswerCount(value, GetEstadoFriends(nullptr));
        case CAMPO_PanelActiveAlarms:
            return value.texto = ArmedAlarms(), true;
        case CAMPO_FleetTimeWithoutPackets:
            // Before the first fix there is no time to subtract, so only the text is filled and
            // valor stays as it came.
            if (lastFixTime_.Es_NULL()) return value.texto = "--:--:--", true;
            return AnswerSpan(value, UtcNow() - lastFixTime_);
        case CAMPO_FleetSelectedMoving:
            return value.texto = selected_ ? selected_->Id_Movil : DString(), true;
        case CAMPO_FleetConnectedUsers:
            if (auto* server = dynamic_cast<TProtocolo_VTR*>(LProtocolos->Actual_Num_Puerto(PORT_Friends)))
                return AnswerCount(value, server->ConnectedUsers());
            return false;
    }
    Mobile* const mobile = MovilSeleccionado();
    // Fields not answered above go to the selected mobile, then to the base class. Only the
    // mobile's answers reach the alarm check below, which sets value.alarma in any case but
    // notifies only if the mobile is active.
    if (!mobile || !mobile->Retorna_Val_Campo_Global2(field, value, p))
        return TElementoGPS::Retorna_Val_Campo_Global2(field, value, p);
    Comprobar_Alarma(field, value, p.internacional, mobile->EsActivo());
    return true;
}
