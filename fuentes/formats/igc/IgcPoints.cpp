#include "formats/igc/IgcPoints.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "elements/attachments/TContenedor.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TDatosExtraCampos.h"
#include "formats/FileWork.h"
#include "tracks/TrackCache.h"
#include "tracks/TrackWidth.h"

namespace {

// B, 6 digits of time, 8 characters of latitude, 9 of longitude, the validity letter and two
// altitudes of 5.
constexpr size_t kFixLength = 35;  // of a B record without declared columns
constexpr int kLastColumn = 99, kUsualWidth = 5;
// Two digits for the first column, two for the last and a code of three letters, as in 3638FXA.
constexpr size_t kDeclarationLength = 7;
// The file has minutes with three decimals, and 60 minutes of 1000 parts make a degree.
constexpr int kThousandthsPerDegree = 60000;
constexpr double kHalfDay = kSecondsPerDay / 2, kAlmostADay = 82800;
constexpr double kKmhPerMs = 3.6;
constexpr double kToWholeKelvin = 0.35;  // from a half degree Celsius to the next; and back when it is read
// Kept text that begins otherwise isn't of this format, and the functions here neither read nor
// extend it.
constexpr char kKeptSign = 'I';
constexpr std::string_view kPilotNote = "PLT";
constexpr size_t kPlaceStart = 7, kPlaceLength = 17;  // latitude and longitude
constexpr std::string_view kPlaceOfDigits = "@";      // the place that kept further digits belong to
constexpr char kMissing = '-';                        // fills the columns of a value that a point lacks

// ---- Declared columns

using Value = std::optional<double>;

// An empty value makes Set_Valor_Str fill the column with dashes instead of a number.
Value When(bool known, double value) { return known ? Value(value) : std::nullopt; }

template <double vector3D::*axis>
Value Acceleration(const TPuntVol& point) {
    return point.Aceleraciones().*axis * 100;
}

template <double vector3D::*axis>
void SetAcceleration(TPuntVol& point, double value) {
    // The axes are stored together, so the other two are read and written back along with the
    // changed one.
    vector3D acceleration = point.Aceleraciones();
    acceleration.*axis = value / 100;
    point.SetAccelerations(acceleration);
}

// The fields with a code, in the units of the file.
struct StandardColumn {
    TEnumCampo field;
    // Gives no value if the point lacks it; otherwise the number is in the unit of the file, as
    // set expects it.
    Value (*get)(const TPuntVol&);
    void (*set)(TPuntVol&, double);
};

using P = TPuntVol;
// clang-format off
const StandardColumn kStandardColumns[] = {
    {CAMPO_VerticalSpeed, [](const P& p) { return When(p.Vario > -100, p.Vario * 10.0); },
                          [](P& p, double v) { p.Vario = float(v / 10); }},
    {CAMPO_AirSpeed,      [](const P& p) { return Value(p.VelAire() * kKmhPerMs); },
                          [](P& p, double v) { p.SetAirSpeed(float(v / kKmhPerMs)); }},
    {CAMPO_GroundSpeed,   [](const P& p) { return When(p.VelSuelo >= 0, p.VelSuelo * kKmhPerMs); },
                          [](P& p, double v) { p.VelSuelo = float(v / kKmhPerMs); }},
    {CAMPO_Heading,       [](const P& p) { return When(p.Estado.heading != TFlagsPunt::kNoHeading, p.Estado.heading * 2); },
                          [](P& p, double v) { if (v >= 0) p.Estado.heading = uint8_t(TruncInt(v) % 360 / 2); }},
    {CAMPO_Satellites,    [](const P& p) { return When(p.Estado.satellites >= 0, p.Estado.satellites); },
                          [](P& p, double v) { p.Estado.satellites = int8_t(TruncInt(v)); }},
    {CAMPO_WindDirection, [](const P& p) { return Value(p.DirViento()); },
                          [](P& p, double v) { p.SetWindDirection(TruncInt(v)); }},
    {CAMPO_WindSpeed,     [](const P& p) { return When(p.VelViento() >= 0, p.VelViento() * kKmhPerMs); },
                          [](P& p, double v) { p.SetWindSpeed(float(v / kKmhPerMs)); }},
    {CAMPO_Temperature,   [](const P& p) { return When(p.TieneTemperatura(), p.GetTemperatura() + kToWholeKelvin); },
                          [](P& p, double v) { p.SetTemperatura(float(v - kToWholeKelvin)); }},
    {CAMPO_AccelerationX,        Acceleration<&vector3D::x>, SetAcceleration<&vector3D::x>},
    {CAMPO_AccelerationY,        Acceleration<&vector3D::y>, SetAcceleration<&vector3D::y>},
    {CAMPO_AccelerationZ,        Acceleration<&vector3D::z>, SetAcceleration<&vector3D::z>},
    {CAMPO_HeartRate,     [](const P& p) { return When(p.TieneHRMPulso(), p.GetHRMPulso()); },
                          [](P& p, double v) { p.SetHRMPulso(TruncInt(v)); }},
    {CAMPO_Cadence,       [](const P& p) { return When(p.TieneRPMCadencia(), p.GetRPMCadencia()); },
                          [](P& p, double v) { p.SetRPMCadencia(TruncInt(v)); }},
    {CAMPO_DistanceFromStart, [](const P& p) { return When(p.DistAcum >= 0, p.DistAcum); },
                          [](P& p, double v) { p.DistAcum = v; }},
};
// clang-format on

const StandardColumn* Standard(TEnumCampo field) {
    const auto found = std::ranges::find(kStandardColumns, field, &StandardColumn::field);
    // nullptr sends the caller to the extra fields of the point.
    return found == std::end(kStandardColumns) ? nullptr : &*found;
}

bool IsRegistered(TEnumCampo field) {
    const char* key = IDCampoRegistrado(field);
    return key && *key;
}

// A registered field in the file's unit, for one of its international unit.
double FileUnits(TEnumCampo field) {
    const TEnumTipoMagnitudes magnitude = Magnitud_Campo(field);
    // Tenths of a metre per second, as in the standard column for climb. Writing multiplies by
    // this factor and reading divides by it.
    if (magnitude == MAG_VerticalSpeed) return 10;
    const TEnumUnidades inside = Unidades.Unidad_Internacional(magnitude);
    const TEnumUnidades stored = Unidades.Unidad_Standard_IGC(magnitude);
    return inside == stored ? 1 : Unidades.Convierte(1, magnitude, inside, stored);
}

Value ColumnValue(TPuntVol& point, TEnumCampo field) {
    if (const StandardColumn* column = Standard(field)) return column->get(point);
    TDatosExtraCampos* extra = point.ExtraCampos();
    const int index = extra ? extra->Busca(field) : -1;
    return index < 0 ? Value() : extra->datos[index].valor * FileUnits(field);
}

void Set_Valor_Str(RecordText& text, TPuntVol& point, const TCampoPuntVol& column) {
    // The end is fixed before anything is added, so the column gets its declared width whatever is
    // written into it.
    const size_t end = text.Size() + size_t(column.Width());
    if (const Value value = ColumnValue(point, column.Campo)) {
        constexpr double kSlack = 0.001;  // a whole number stays one on its way through a float
        // 37 km/h may come back from metres per second as 36.99999, which would be cut to 36. The
        // slack takes the sign of the value, so negative numbers are helped in the same way.
        const int whole = TruncInt(*value + std::copysign(kSlack, *value));
        // The plus takes one of the places, so the digits get one less.
        const bool withPlus = *value >= 0 && Magnitud_Campo(column.Campo) == MAG_VerticalSpeed;
        if (withPlus) text << '+';
        text.Padded(whole, column.Width() - withPlus);
    }
    text.Resize(end, kMissing);
}

void Lee_Valor_Str(std::string_view line, TPuntVol& point, const TCampoPuntVol& column) {
    if (column.Campo == CAMPO_None || column.ColIni < 1 || column.Width() < 1) return;
    const std::string_view digits = From(line, size_t(column.ColIni - 1), size_t(column.Width()));
    // The last character tells a missing value from a negative number: "---" ends in a dash, "-05"
    // in a digit.
    if (digits.empty() || digits.back() == kMissing) return;
    if (const StandardColumn* standard = Standard(column.Campo))
        return standard->set(point, ParseReal(digits));
    point.CreateExtraFields().datos.Anyade({column.Campo, ParseReal(digits) / FileUnits(column.Campo), {}});
}

// What a point's text keeps of a column; "": nothing.
std::string_view KeptDigits(std::string_view kept, std::string_view code) {
    // The kept text is I, then code and digits with a comma after each column, then the records,
    // each after a line feed. In "ILAD123,LOD456," the code LOD gives 456.
    if (kept.empty() || kept[0] != kKeptSign) return {};
    for (std::string_view rest = kept.substr(1, kept.find('\n') - 1); !rest.empty();) {
        const std::string_view word = rest.substr(0, rest.find(','));
        if (word.starts_with(code)) return word.substr(code.size());
        rest = From(rest, word.size() + 1);
    }
    return {};
}

// Some recorders write hundredths.
bool SaysTheSame(std::string_view digits, const StandardColumn& column, const TPuntVol& point) {
    constexpr double kUnit = 1.001;
    // The old digits pass through an empty point, so that they lose the same precision as the
    // value they are compared with.
    TPuntVol asRead;
    column.set(asRead, ParseReal(digits));
    const Value then = column.get(asRead), now = column.get(point);
    // A difference of one unit passes as rounding. The division by 100 matches speeds that were
    // scaled after reading: 3600 in the file agrees with 36 in the point.
    return then && now && (std::abs(*then - *now) < kUnit || std::abs(*then / 100 - *now) < kUnit);
}

// Further digits of latitude and longitude.
bool RefinesPlace(const IgcColumn& column) { return column.code == "LAD" || column.code == "LOD"; }

void AddKeptRecords(RecordText& text, std::string_view kept) {
    if (kept.empty() || kept[0] != kKeptSign) return;
    // The first line feed ends the digits, and what follows are whole records. Without one there
    // is nothing to add.
    for (size_t at = kept.find('\n'); at != kept.npos;) {
        const size_t end = kept.find('\n', at + 1);
        text << kept.substr(at + 1, end - at - 1) << kLineEnd;
        at = end;
    }
}

// ---- The fix

char Pon_Caracter_IGC(const TPuntVol& point) {
    const TFlagsPunt& flags = point.Estado;
    // The letter that was read comes first, so one other than A or V survives saving.
    if (flags.LetraIGC) return flags.LetraIGC;
    return flags.valid_fix ? 'A' : 'V';
}

void Set_Caracter_IGC(TFlagsPunt& flags, char letter) {
    flags.LetraIGC = letter;
    flags.valid_fix = flags.valid_altitude = letter == 'A';
}

void AddAngle(RecordText& text, double degrees, int digits, const char* hemispheres) {
    // Rounded before it is split, so that 10.999999 gives 11 degrees and 00000, not 10 and 60000.
    // For -33.8568 the total is 2031408, written as 3351408S.
    const int thousandths = TruncInt(std::abs(degrees) * kThousandthsPerDegree + 0.5);
    text.Padded(thousandths / kThousandthsPerDegree, digits).Padded(thousandths % kThousandthsPerDegree, 5)
        << hemispheres[degrees < 0];
}

void AddAltitude(RecordText& text, float metres) {
    // Five digits are the whole column, hence the limit; a missing altitude becomes 0.
    text.Padded(IsAltitude(metres) ? std::min(TruncInt(metres), 99999) : 0, 5);
}

bool HasAltitudesIn(const TVolGPS& track, float TPuntVol::*column) {
    if (const StepSums* sums = CurrentSums(track))
        return column == &TPuntVol::AlturaBaro
                   ? sums->baro_altitudes
                   : sums->gps_altitudes || (sums->coordinate_altitudes && !sums->baro_altitudes);
    return std::ranges::any_of(track.puntos, [=](const TPuntVol& point) { return point.*column > 0; });
}

bool AllDigits(std::string_view text) {
    // Characters below 0 wrap round to large unsigned numbers and fail too. An empty text passes,
    // so callers check the length.
    return std::ranges::all_of(text, [](char c) { return unsigned(c - '0') < 10; });
}

// Checks neither the characters nor the length: callers make sure of both with AllDigits and the
// size of the line.
int Digits(std::string_view line, size_t start, size_t count) {
    int value = 0;
    for (size_t i = start; i < start + count; i++) value = value * 10 + (line[i] - '0');
    return value;
}

}  // namespace

// ---- The I record

TCamposPuntVol TCamposPuntVol::Declarable(bool with_registered) const {
    TCamposPuntVol kept;
    int last = int(kFixLength);
    for (const TCampoPuntVol& column : *this) {
        if (!Standard(column.Campo) && !(with_registered && IsRegistered(column.Campo))) continue;
        // A column without a valid place gets the usual width.
        const int width = column.ColIni > 0 && column.Width() > 0 ? column.Width() : kUsualWidth;
        // A column that doesn't fit is passed over, and a narrower one after it may still get in.
        // The others close up from 36: widths of 3 and 5 give 36 to 38 and 39 to 43.
        if (last + width > kLastColumn || kept.Busca(column.Campo) >= 0) continue;
        kept.Anyade(TCampoPuntVol{column.Campo, last + 1, last + width});
        last += width;
    }
    return kept;
}

void TCamposPuntVol::Set_CampoI_IGC(DString& text) const {
    // Built apart from text, because the FIELD records of the registered fields have to come
    // before it.
    DString record = DString().Dsprintf("I%02d", Numero());
    int declared = 0;
    for (const TCampoPuntVol& column : *this) {
        DString code, line;
        Set_Campo_IGC3(column.Campo, code);
        if (IsRegistered(column.Campo)) {
            Guarda_LXVG_FIELD_Campo(column.Campo, line);
            text << line << "\r\n";
            // Refers to the FIELD records by their order, counted from 0: >00, >01. Lee_CampoI_IGC
            // looks them up by the same number.
            code.Dsprintf(">%02d", declared++);
        }
        record << DString().Dsprintf("%02d%02d", column.ColIni, column.ColFin) << code;
    }
    text << record;
}

void TCamposPuntVol::Lee_CampoI_IGC(const char* line, const TCampos* declared) {
    Vacia();
    std::string_view rest = From(line, 3);
    // Ends at the declared count or where the line runs out. I023638FXA3941ENL declares FXA at 36
    // to 38 and ENL at 39 to 41.
    for (int count = ParseInt(From(line, 1, 2)); count > 0 && rest.size() >= kDeclarationLength; count--) {
        const std::string_view code = rest.substr(4, 3);
        TCampoPuntVol column{Busca_Campo_IGC3(ToText(code)), ParseInt(rest.substr(0, 2)),
                             ParseInt(rest.substr(2, 2))};
        if (const int number = ParseInt(code.substr(1));
            code[0] == '>' && declared && declared->Existe(number))
            column.Campo = (*declared)[number].campo;
        // A column without a field is left out here; ColumnsOf still reports it, so that its
        // digits can be kept.
        if (column.Campo != CAMPO_None) Anyade(column);
        rest.remove_prefix(kDeclarationLength);
    }
}

void TCamposPuntVol::Lee_Field_CampoI_IGC(const DString& line, TCampos& declared) {
    // The position in this list is the number that the > codes use, so the records must be read in
    // the order of the file.
    declared.Anyade(Lee_LXVG_FIELD_Campo(line));
}

// ---- Writing

void AddIgcDate(RecordText& text, double time) {
    // 15 June 2024 becomes HFDTE150624; ReadDate finds the century again.
    const CivilTime date(time);
    (text << "HFDTE").Padded(date.day, 2).Padded(date.month, 2).Padded(date.year % 100, 2) << kLineEnd;
}

std::vector<IgcColumn> ColumnsOf(const DString& record) {
    std::vector<IgcColumn> columns;
    std::string_view rest = From(Trimmed(record.View()), 3);
    for (; rest.size() >= kDeclarationLength; rest.remove_prefix(kDeclarationLength)) {
        const int first = ParseInt(rest.substr(0, 2)), last = ParseInt(rest.substr(2, 2));
        const std::string_view code = rest.substr(4, 3);
        // Columns with > are written from the fields of the point, not from kept text. One that
        // overlaps the fixed part or ends before it begins is ignored.
        if (code[0] == '>' || first <= int(kFixLength) || last < first) continue;
        TEnumCampo field = Busca_Campo_IGC3(ToText(code));
        // A second column of the same field has no value of its own in the point, so it lives on
        // as text alone.
        if (std::ranges::find(columns, field, &IgcColumn::field) != columns.end()) field = CAMPO_None;
        columns.push_back({std::string(code), field, first, last - first + 1});
    }
    return columns;
}

void KeepIgcRecord(TPuntVol& point, std::string_view line) {
    std::string kept(KeptText(point));
    if (kept.empty()) kept = kKeptSign;
    // Goes behind the digits that Lee_de_IGC stored. Text of another format stays as it is, and
    // the record is then not kept.
    if (kept[0] == kKeptSign) SetKeptText(point, (kept += '\n') += line);
}

// The recorder's columns come first, then those of the track that they lack. Both lists are
// numbered without gaps, because Guarda_IGC simply appends the columns and relies on this order.
IgcPointWriter::IgcPointWriter(const TStringNomFitx& file, const TCamposPuntVol& fields, double previous,
                               const DString& declared)
    : file_(file), previous_(previous) {
    int last = int(kFixLength);
    for (IgcColumn& column : ColumnsOf(declared)) {
        // A field that the track no longer has loses its link, so the column repeats kept digits
        // or stays empty.
        if (column.field != CAMPO_None && fields.Busca(column.field) < 0) column.field = CAMPO_None;
        column.first = last + 1;
        last += column.width;
        kept_.push_back(std::move(column));
    }
    for (const TCampoPuntVol& column : fields.Declarable(true)) {
        if (std::ranges::find(kept_, column.Campo, &IgcColumn::field) != kept_.end()) continue;
        if (last + column.Width() > kLastColumn) continue;
        fields_.Anyade(TCampoPuntVol{column.Campo, last + 1, last + column.Width()});
        last += column.Width();
    }
}

void IgcPointWriter::AddDeclaration(DString& text) const {
    const int count = int(kept_.size()) + fields_.Numero();
    if (!count) return;
    DString others;
    fields_.Set_CampoI_IGC(others);
    // The declarations of registered fields go before.
    const int start = int(others.View().rfind('\n') + 1);
    text << "\r\n" << others.SubString(0, start) << DString().Dsprintf("I%02d", count);
    for (const IgcColumn& column : kept_)
        text << DString().Dsprintf("%02d%02d%s", column.first, column.first + column.width - 1,
                                   column.code.c_str());
    text << others.SubString(start + 3);
}

void IgcPointWriter::AddColumn(RecordText& text, TPuntVol& point, const IgcColumn& column,
                               std::string_view place) const {
    const std::string_view digits = KeptDigits(KeptText(point), column.code);
    const StandardColumn* standard = Standard(column.field);
    // The original digits are repeated if they fill the column and the point still has their
    // value, which saves precision that the point can't hold. Without a standard field the width
    // alone decides.
    const bool asItWas =
        digits.size() == size_t(column.width) && (!standard || SaysTheSame(digits, *standard, point));
    if (!asItWas && column.field != CAMPO_None)
        return Set_Valor_Str(text, point, {column.field, column.first, column.first + column.width - 1});
    const size_t end = text.Size() + size_t(column.width);
    // Further digits of a position are valid only for the place they were read with.
    const bool moved = RefinesPlace(column) && KeptDigits(KeptText(point), kPlaceOfDigits) != place;
    if (asItWas && !moved) text << digits;
    // After repeated digits this changes nothing. Otherwise it fills the column: zeros if the
    // place has changed, dashes if nothing is known.
    text.Resize(end, asItWas && moved ? '0' : kMissing);
}

void IgcPointWriter::Guarda_IGC(RecordText& text, TPuntVol& point) {
    const double time = std::floor(point.Temps), before = std::exchange(previous_, time);
    const bool otherDay = std::floor(time / kSecondsPerDay) != std::floor(before / kSecondsPerDay);
    // A jump of half a day gets a date as well. The date resets the reader's previous time, so a
    // large step back isn't taken for midnight.
    if (otherDay || std::abs(time - before) >= kHalfDay) AddIgcDate(text, time);

    const size_t start = text.Size();
    AddFix(text, point);
    char place[kPlaceLength];
    // A copy, since the text grows with the columns and a view into it could be left dangling.
    text.View().copy(place, kPlaceLength, start + kPlaceStart);
    // The same order as in AddDeclaration, which gave these columns their positions.
    for (const IgcColumn& column : kept_) AddColumn(text, point, column, {place, kPlaceLength});
    for (const TCampoPuntVol& column : fields_) Set_Valor_Str(text, point, column);
    text << kLineEnd;
    // Right after its fix, because a reader attaches such records to the last point.
    AddKeptRecords(text, KeptText(point));

    AddSection(text, point);
    if (const DString lines = WaypointAttachments(point, &TContenedor::Guarda_IGC, file_); lines.strlen())
        text << lines.View() << kLineEnd;
}

void IgcPointWriter::AddFix(RecordText& text, const TPuntVol& point) const {
    const CivilTime time(std::floor(point.Temps));
    (text << 'B').Padded(time.hour, 2).Padded(time.minute, 2).Padded(time.second, 2);
    double longitude = 0, latitude = 0;
    // Without a position the record gets zeros and a V, which Lee_de_IGC takes as no position.
    const bool placed = positions_.Get(point.Coord, longitude, latitude);
    AddAngle(text, placed ? latitude : 0, 2, "NS");
    AddAngle(text, placed ? longitude : 0, 3, "EW");
    text << (placed ? Pon_Caracter_IGC(point) : 'V');
    // The altitude of the coordinates stands in only if both columns lack one; beside a barometric
    // altitude it isn't passed off as the GPS one.
    const bool neither = !IsAltitude(point.AlturaGPS) && !IsAltitude(point.AlturaBaro);
    AddAltitude(text, Filled(point, point.AlturaBaro, &TPuntVol::AlturaBaro));
    AddAltitude(text, Filled(point, neither ? point.Coord.alt : point.AlturaGPS, &TPuntVol::AlturaGPS));
}

// The columns have no word for none: beside real altitudes, 0 would be one.
float IgcPointWriter::Filled(const TPuntVol& point, float own, float TPuntVol::*column) const {
    if (IsAltitude(own)) return own;
    const auto* track = dynamic_cast<const TVolGPS*>(point.padre);
    if (!track) return own;
    // The whole track is searched once for each column and the answer kept, so a writer serves a
    // single track.
    std::optional<bool>& used = column == &TPuntVol::AlturaBaro ? with_baro_ : with_gps_;
    if (!used) used = HasAltitudesIn(*track, column);
    // In a column without altitudes the value stays missing and is written as 0, which
    // DropUnmeasuredAltitudes understands if the whole column is like that.
    return *used ? FilledAltitude(point) : own;
}

void IgcPointWriter::AddSection(RecordText& text, const TPuntVol& point) const {
    const TDatosTramoTrack* section = point.DatosTramo();
    if (section) {
        const TPalabrasStr lines(section->Nombre, "\r\n");
        // Pilot notes still carry their PLT and need just an L; other lines go under TRC.
        for (int i = 0; i < lines.Numero; i++)
            text << (std::string_view(lines[i]).starts_with(kPilotNote) ? "L" : "LXVG     TRC") << lines[i]
                 << kLineEnd;
    }
    const bool styled = section && (section->Color != kNoColour || section->AnchoPx > 0 ||
                                    section->AnchoM > 0 || section->TipoLinea >= 0);
    if (styled) {
        // The order is the one that Lee_de_IGC_Extra expects: joined, colour, width in pixels,
        // line type, width in metres.
        text << "LXVG     TRX" << int(point.Estado.joined) << ',' << section->Color.color << ','
             << section->AnchoPx << ',' << section->TipoLinea << ',';
        text.Fixed(section->AnchoM, 1) << kLineEnd;
    } else if (!point.Estado.joined) {
        // A joined point without a style needs no record, so just the break is written.
        text << "LXVG     TRX0" << kLineEnd;
    }
    if (const DString lines = SectionAttachments(point, &TContenedor::Guarda_IGC, file_); lines.strlen())
        text << lines.View() << kLineEnd;
}

// ---- Reading

void IgcPointReader::ReadDate(std::string_view line) {
    const size_t colon = line.find(':');
    // Takes both HFDTE150624 and the form with a colon, HFDTEDATE:150624,01, of which the first
    // six digits count. Anything else leaves the former date in force.
    const std::string_view date = Trimmed(From(line, colon == line.npos ? 5 : colon + 1)).substr(0, 6);
    if (date.size() < 6 || !AllDigits(date)) return;
    const int year = Digits(date, 4, 2);
    // Years below 50 belong to 2000, the others to 1900: 49 is 2049 and 50 is 1950. The previous
    // time moves along, so the next fix isn't taken for one after midnight.
    previous_ = day_ = StartOfDay(year + (year < 50 ? 2000 : 1900), Digits(date, 2, 2), Digits(date, 0, 2));
    dated_ = true;
}

bool IgcPointReader::Lee_de_IGC(std::string_view line, TPuntVol& point, const TCamposPuntVol& fields) {
    // These are the digits of the time with the latitude, and of the longitude; Digits relies on
    // this check.
    if (line.size() < kFixLength || !AllDigits(line.substr(1, 13)) || !AllDigits(line.substr(15, 8)))
        return false;
    const char north = line[14], east = line[23], letter = line[24];
    if ((north != 'N' && north != 'S') || (east != 'E' && east != 'W')) return false;
    // 4733123N is 47 degrees and 33.123 minutes: 47 + 33123 / 60000 = 47.55205.
    const double latitude = Digits(line, 7, 2) + Digits(line, 9, 5) / double(kThousandthsPerDegree);
    const double longitude = Digits(line, 15, 3) + Digits(line, 18, 5) / double(kThousandthsPerDegree);
    // Zeros with another letter than A mean that there was no position; with an A they are a real
    // place.
    const bool placed = letter == 'A' || latitude != 0 || longitude != 0;
    if (placed && !ImportPosition(shift_, east == 'W' ? -longitude : longitude,
                                  north == 'S' ? -latitude : latitude, point.Coord))
        return false;
    point.AlturaBaro = float(ParseInt(line.substr(25, 5)));
    point.AlturaGPS = point.Coord.alt = float(ParseInt(line.substr(30, 5)));

    const double inDay = Digits(line, 1, 2) * 3600 + Digits(line, 3, 2) * 60 + Digits(line, 5, 2);
    // Fixes have no date, so a step back of more than 23 hours means midnight: from 23:59:58 to
    // 00:00:02 it is 86396 seconds. Smaller steps back stay in the same day.
    if (previous_ - (day_ + inDay) > kAlmostADay) day_ += kSecondsPerDay;
    point.Temps = previous_ = day_ + inDay;

    Set_Caracter_IGC(point.Estado, letter);
    for (const TCampoPuntVol& column : fields) Lee_Valor_Str(line, point, column);
    // Stored before the records that follow the fix, since KeepIgcRecord appends to this text. The
    // place is added only for columns that refine it.
    if (!kept_.empty()) {
        std::string kept(1, kKeptSign);
        for (const IgcColumn& column : kept_)
            ((kept += column.code) += From(line, size_t(column.first - 1), size_t(column.width))) += ',';
        if (std::ranges::any_of(kept_, RefinesPlace))
            ((kept += kPlaceOfDigits) += line.substr(kPlaceStart, kPlaceLength)) += ',';
        SetKeptText(point, kept);
    }
    return true;
}

void IgcPointReader::Lee_de_IGC_Extra(std::string_view values, TPuntVol& point) {
    std::string_view words[5];
    const size_t count = SplitFields(values, ',', words);
    if (count > 0) point.Estado.joined = ParseInt(words[0]) & 1;
    // A lone TRX0 sets the break and creates no section data.
    if (count < 2) return;
    TDatosTramoTrack& section = point.CreateSectionData();
    // Read as a real number, because a colour can use all 32 bits and a double holds such numbers
    // exactly.
    section.Color = uint32_t(TruncInt64(ParseReal(words[1])));
    if (count > 2) section.AnchoPx = int16_t(std::clamp(ParseInt(words[2]), -1, kWidestTrack));
    if (count > 3) section.TipoLinea = int16_t(ParseInt(words[3]));
    if (count > 4) section.AnchoM = float(ParseReal(words[4]));
}
