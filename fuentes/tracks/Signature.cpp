// The signature of a track: when it is lost, and when it is renewed.
#include "elements/fields/Fields.h"
#include "formats/igc/IgcSignature.h"
#include "tracks/TrackCache.h"

namespace {

// Of all that an IGC file keeps of the points, but for what follows from them or only is their look. Never 0.
uint64_t Fingerprint(const PointBlock& points) {
    // Each value is folded in by rotating, adding it plus 1 and multiplying, so order counts, and
    // a value of 0 still changes the result.
    uint64_t print = 0;
    const auto add = [&](auto... values) {
        constexpr uint64_t kMix = 0x9E3779B97F4A7C15;
        ((print = (std::rotl(print, 23) + uint64_t(values) + 1) * kMix), ...);
    };
    // std::hash promises equal results only within one run of the program, so a fingerprint may be
    // compared in memory but not stored in a file.
    const auto hash = [](const char* text) { return std::hash<std::string_view>()(text); };
    for (const TPuntVol& point : points) {
        // The time goes in as its exact bits, so even a change too small to be displayed counts.
        add(point.Coord.lon, point.Coord.lat, std::bit_cast<uint64_t>(point.Temps.segs), point.Estado.joined);
        add(std::bit_cast<uint32_t>(point.AlturaGPS), std::bit_cast<uint32_t>(point.AlturaBaro));
        add(point.Pulso, point.Cadencia, point.Temperatura);
        // Of a section only its name counts; its colour, widths and line type can change without
        // touching the signature.
        if (const TDatosTramoTrack* section = point.DatosTramo()) add(hash(section->Nombre));
        if (point.Baliza() && !IsEndMark(point)) add(hash(PointComment(point)));
    }
    // The lowest bit is forced on because 0 in `signed_points` means that no fingerprint was
    // taken.
    return print | 1;
}

}  // namespace

bool TVolGPS::Vuelo_Firmado() const { return registro_g.strlen() || (texto_firmado.strlen() && firmado); }
bool TVolGPS::EsFirma_Varno_GPS() const { return TFirmaVarnoIGC::EsFirma_Varno_GPS(registro_g); }

int TVolGPS::Tipo_Firma() const {
    return !Vuelo_Firmado() ? kUnsigned : firma_propia ? kOwnSignature : kForeignSignature;
}

void TVolGPS::Firma_Vuelo_VarnoGPS() {
    if (es_curso || (firmado && !firma_propia)) return;
    // Must come before the new state is set, since it clears the very flags and texts that follow.
    CancelaFirmaIGC_ModifPuntos();
    firmado = firma_propia = true;
    // With the signed text just cleared, this non-empty placeholder is what makes Vuelo_Firmado()
    // answer true.
    registro_g = "G___";
    firma_en_curso = std::make_unique<TDatosFirmaIGC_md5_FicheroZKV>();
}

void TVolGPS::CancelaFirmaIGC_ModifPuntos() {
    texto_firmado = "", registro_g = "", extra.a_record = "";
    firmado = firma_propia = false;
    signed_points = 0;
}

void TVolGPS::CancelaFirmaIGC_Borrando() {
    Tipo_Firma() == kOwnSignature ? Firma_Vuelo_VarnoGPS() : CancelaFirmaIGC_ModifPuntos();
}

bool TVolGPS::Cancela_Firma(int which) {
    if (which == kDropAnySignature) CancelaFirmaIGC_ModifPuntos();
    if (which == kRenewOwnSignature) CancelaFirmaIGC_PropsPiloto();
    return true;
}

void TVolGPS::KeepSignedText(std::string_view text) {
    texto_firmado.Set(text.data(), int(text.size()));
    // Mending may alter the points. A fingerprint taken before it would no longer match after the
    // first recalculation, and the signature would be lost without an edit.
    MendStructure(puntos);  // as the first recalculation will
    signed_points = Fingerprint(puntos);
}

// Without a fingerprint, the kept text counts as still valid; without a kept text the answer is
// false.
bool StaysAsSigned(const TVolGPS& track) {
    return track.texto_firmado.strlen() &&
           (!track.signed_points || track.signed_points == Fingerprint(track.puntos));
}

void TVolGPS::DropOutdatedSignature() {
    if (texto_firmado.strlen() && !StaysAsSigned(*this)) CancelaFirmaIGC_Borrando();
}

bool TVolGPS::IsSignedField(TEnumCampo field) {
    constexpr TEnumCampo kSigned[] = {CAMPO_TrackPilot,          CAMPO_TrackSecondCrewMember,
                                      CAMPO_TrackTypeOfAircraft, CAMPO_TrackRegistration,
                                      CAMPO_TrackStartingPlace,  CAMPO_TrackPlaceOfArrival,
                                      CAMPO_TrackContestNumber,  CAMPO_TrackContestClass,
                                      CAMPO_TrackNotes,          CAMPO_TrackTitle,
                                      CAMPO_ElementLink};
    return std::ranges::find(kSigned, field) != std::end(kSigned);
}
