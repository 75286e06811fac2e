// One waypoint as lines of text, and as a binary record.
#include "base/ErrorTexts.h"
#include "base/TCodePageHelper.h"
#include "drawing/TFontIG.h"
#include "elements/attachments/TContenedor.h"
#include "elements/filetypes/TFicheroStreamElementoGPS.h"
#include "files/TFicheroZKV.h"
#include "files/markup/TGestorXML.h"
#include "files/markup/TItemXML.h"
#include "formats/gpx/TGestorGPXvarno.h"
#include "settings/TConfig.h"
#include "waypoints/TBaliza.h"
#include "waypoints/TGarminIcons.h"
#include "waypoints/files/WaypointLines.h"

namespace {

// Turns one waypoint into text lines or a binary record and back. A "W" line carries name,
// position, time, altitude and description; "w" and "t" lines after it add style and font, while
// an "m" line holds place and style together. Writer and reader of a form share nothing but the
// order of the values, so AppendStyle and TakeStyle, or WriteRecord and ReadRecord, must be
// changed as pairs. Positions are on the internal datum in memory and converted on the way in and
// out. The stream methods at the end choose the form.
constexpr int kWgs84 = 0, kUtf8 = 65001, kEightBits = 1, kBoldWeight = 33;
constexpr int kNameWidth = 6, kMostValues = 20;
constexpr unsigned kUnusedPart = 64;
constexpr double kMetresPerFoot = 0.3048;
constexpr char kNoTime[] = "27-MAR-62 00:00:00", kBadLine[] = "Error in WPT file";
constexpr char kBeside[] = "./";  // before a picture in the folder of the file that names it

// The first versions of the binary record that have these.
enum Since {
    // WriteRecord and ReadRecord test the same numbers. A new field needs a higher number and a
    // place at the end of both, or older records would be read out of step.
    SinceCamera = 2,
    SinceSymbol = 3,
    SinceRadius = 4,
    SinceUtf8 = 5,
    SinceUrl = 7,
    SinceParts = 11
};

// Makes text fit into one column. A raw tab would split it, because the "W" line is cut at spaces
// and tabs.
DString Encoded(DString text) {
    text.CodificaComasRet();
    text.Sustituye("\t", "%09");
    return text;
}

DString Decoded(DString text) {
    text.DescodificaComasRet();
    return text;
}

DString Trimmed(DString text) {
    text.Saca_EspaciosTabs_AntesDespues();
    return text;
}

// For symbols and links. Unlike in Encoded, line breaks are dropped. TakeStyle turns %2C back into
// a comma for the symbol; in a link it stays, as the usual percent code.
DString WithoutCommas(DString text) {
    text.Sustituye(",", "%2C");
    text.Elimina_Caracteres_Todos("\r\n");
    return text;
}

DString NameAsWord(const DString& name) {
    // VOID means "no name" to the readers, so a waypoint really called that gets its V written as
    // %56.
    DString word = name == "VOID" ? DString("%56OID") : Encoded(name);
    // Real underscores are coded before blanks become underscores, or the two couldn't be told
    // apart. "A_1" becomes "A%5F1", is padded by 3 since the name has 3 of 6 characters, and ends
    // as "A%5F1___".
    word.Sustituye("_", "%5F");
    for (int i = name.strlen(); i < kNameWidth; i++) word << ' ';
    word.Sustituye(' ', '_');
    return word;
}

DString NameOfWord(DString word) {
    if (word == "VOID") return {};
    // The reverse order of NameAsWord: "A%5F1___" gets its blanks back, loses the padding and is
    // decoded last, giving "A_1". Decoding first would turn the real underscore into a blank.
    word.Sustituye('_', ' ');
    return Decoded(Trimmed(word));
}

TPuntoCoord OnDatum(TPuntoCoord position, int datum) {
    // -1 is the internal datum, and a negative `datum` asks for no conversion. The position is a
    // copy, so writing doesn't move the waypoint.
    if (datum >= 0) position.Convierte_Datum(-1, datum);
    return position;
}

void ToInternalDatum(TPuntoCoord& position, int datum) {
    if (datum >= 0) position.Convierte_Datum(datum, -1);
}

double WrittenAltitude(const TBaliza& w) { return w.HasAltitude() ? w.Coord.alt : TBaliza::kNoAltitude; }
// The comparison is false for NaN too, so that and infinity also end as `otherwise`.
float Finite(double number, float otherwise) { return std::abs(number) < 1e9 ? float(number) : otherwise; }

bool HasPlainLook(const TBaliza& w) { return HasUsualLook(w) && !HasWarning(w) && !w.Modo.Diferente(); }

// When this holds, the "w" line has nothing to tell and is left out. The font doesn't count here,
// as it has a line of its own.
bool HasPlainStyle(const TBaliza& w) {
    return !*w.GetSubString(TBaliza::Symbol) && !*w.GetURL() && HasPlainLook(w);
}

// The seven values that "w" and "m" lines share.
void AppendStyle(const TBaliza& w, DString& text) {
    // The order is that of the first seven names in TakeStyle.
    text << WithoutCommas(w.GetSubString(TBaliza::Symbol)) << ',' << int(w.Modo.PosTexto) << ','
         << w.NivZoom.AsFloat() << ',' << w.BackgroundColour().color << ',' << w.TextColour().color << ','
         << int(w.Modo.FondoTransp) << ',' << int(w.Modo.Mostrar);
}

// `first` is where the style begins: 0 in a "w" line, 7 in an "m" line. Values missing at the end
// of the line leave their fields as they were, which lets short lines of older forms and the
// picture-only line of StyleLines be read.
void TakeStyle(TBaliza& w, const TPalabrasStr& values, int first) {
    enum {
        Symbol,
        Position,
        Zoom,
        Background,
        Ink,
        Transparent,
        Parts,
        Link,
        Radius,
        Unused,
        Heading,
        Speed,
        SymbolBackground
    };
    for (int i = first; i < values.Numero; i++) {
        const int number = std::atoi(values[i]);
        switch (i - first) {
            case Symbol: {
                DString symbol = Trimmed(values[i]);
                symbol.Sustituye("%2C", ",");
                w.SetSubString(TBaliza::Symbol, symbol);
                break;
            }
            case Position:
                w.Modo.PosTexto = number;
                break;
            case Zoom:
                w.NivZoom.Set(float(Datof(values[i])));
                break;
            case Background:
                w.SetBackgroundColour(uint32_t(number));
                break;
            case Ink:
                w.SetTextColour(uint32_t(number));
                break;
            case Transparent:
                w.Modo.FondoTransp = number;
                break;
            case Parts:
                w.Modo.Mostrar = number;
                break;
            case Link:
                w.SetURL(Trimmed(values[i]));
                break;
            case Radius:
                w.Radio.Set(float(Datof(values[i])));
                break;
            case Heading:
                // The writer puts -1 for no heading, which leaves the field untouched. Degrees are
                // divided into the steps in which it is stored.
                if (number >= 0) w.Modo.Rumbo = number / w.Modo.kDegreesPerHeading;
                break;
            case Speed:
                if (number > 0) w.Modo.Velocidad = number / w.Modo.kKmhPerSpeed;
                break;
            case SymbolBackground:
                w.Modo.FondoSimbolo = number;
                break;
        }
    }
    // Drops a bit that may come from a file: 67 becomes 3.
    w.Modo.Mostrar &= ~kUnusedPart;
}

void TakeFont(TBaliza& w, const TPalabrasStr& values) {
    enum { Face, Height, Italic, Underline, Pitch, Weight };
    // With fewer than five values the waypoint keeps the font it has.
    if (values.Numero < Weight) return;
    DString face = values[Face];
    face.Saca_Comillas();
    w.Fuente = std::make_unique<TFontIG>();
    const DUString wide(face);
    // Copies at most one character less than the array holds, which keeps room for the end mark of
    // a long name.
    std::copy_n(wide.c_str(), std::min<size_t>(wide.wcslen(), std::size(w.Fuente->lfFaceName) - 1),
                w.Fuente->lfFaceName);
    w.Fuente->lfHeight = std::atoi(values[Height]);
    w.Fuente->lfItalic = uint8_t(std::atoi(values[Italic]));
    w.Fuente->lfUnderline = uint8_t(std::atoi(values[Underline]));
    w.Fuente->lfPitchAndFamily = uint8_t(std::atoi(values[Pitch]));
    w.Fuente->lfWeight = std::atoi(values[Weight]);
}

void PutText(TFicheroStreamElementoGPS& s, DString text) {
    // The code page depends on the version of the record, and GetText makes the same choice.
    // `text` is a copy, so the waypoint's own string isn't converted.
    text.ChangeCodepage(s.version >= SinceUtf8 ? kUtf8 : kEightBits);
    *s.fichero << text;
}

DString GetText(TFicheroStreamElementoGPS& s) {
    DString text;
    *s.fichero >> text;
    text.SetCodepage(s.version >= SinceUtf8 ? kUtf8 : kEightBits, 0);
    return text;
}

uint8_t GetByte(TFicheroZKV& in) {
    uint8_t byte = 0;
    in >> byte;
    return byte;
}

bool WriteRecord(TBaliza& w, TFicheroStreamElementoGPS& s) {
    TFicheroZKV& out = *s.fichero;
    const TPuntoCoord position = OnDatum(w.Coord, s.datum);
    out << position.lon << position.lat;
    PutText(s, w.nombre);
    PutText(s, w.GetSubString(TBaliza::Description));
    out << uint8_t(w.Modo.Rumbo) << uint8_t(w.Modo.Velocidad);
    if (s.version >= SinceCamera) out << uint8_t(w.Modo.RadarFrente);
    if (s.version >= SinceSymbol) {
        // The record has 16 bits for the altitude: 40000 is written as 32767 instead of wrapping
        // to a negative number. The last value tells the reader whether a container follows.
        out << int16_t(std::clamp<double>(WrittenAltitude(w), INT16_MIN, INT16_MAX))
            << w.GetSubString(TBaliza::Symbol) << bool(w.Contenedor);
        if (w.Contenedor && !w.Contenedor->GravaStream(s)) return false;
    }
    if (s.version >= SinceRadius) out << w.Radio.word;
    if (s.version >= SinceUrl) out << w.GetURL();
    if (s.version >= SinceParts) out << w.Modo.Shows(ShowDescription) << w.Modo.Shows(ShowSymbol);
    return true;
}

bool ReadRecord(TBaliza& w, TFicheroStreamElementoGPS& s) {
    TFicheroZKV& in = *s.fichero;
    // The end of the stream is noticed before anything is changed in the waypoint.
    if (in.eof()) return false;
    w.Coord = TPuntoCoord();
    in >> w.Coord.lon >> w.Coord.lat;
    ToInternalDatum(w.Coord, s.datum);
    // Declarators are initialized from left to right, so the name is read before the description.
    // As two arguments of one call their order would be open.
    const DString name = GetText(s), description = GetText(s);
    DString symbol, url;
    w.Modo.Rumbo = GetByte(in);
    w.Modo.Velocidad = GetByte(in);
    if (s.version >= SinceCamera) w.Modo.RadarFrente = GetByte(in);
    if (s.version >= SinceSymbol) {
        int16_t altitude = 0;
        in >> altitude >> symbol;
        w.Coord.alt = altitude;
        // The container's data stands between the symbol and the radius, so if it can't be read
        // the place of the rest is unknown and the record is given up.
        if (GetByte(in) == 1 && !w.CreateContenedor()->LeeStream(s)) return false;
    }
    if (s.version >= SinceRadius) in >> w.Radio.word;
    if (s.version >= SinceUrl) in >> url;
    if (s.version >= SinceParts)
        for (const EWaypointParts part : {ShowDescription, ShowSymbol}) w.Modo.Show(part, GetByte(in));
    // Set together once all are read; records older than version 3 have no symbol and pass an
    // empty one.
    w.SetAllSubStrings(name, description, symbol);
    if (url.strlen()) w.SetURL(url);
    return true;
}

}  // namespace

// ---- Writing lines

void TBaliza::Grava_Linea_WPT(DString& text, EProyeccion form, int datum, bool extended) const {
    DString time = kNoTime;
    // Below 1 there is no time. The fixed date still fills both columns, because the reader finds
    // the altitude by counting words.
    if (Temps >= 1) TTemps(Temps).A_str_dd_mmm_aaaa__hora(time);
    text << "W  " << NameAsWord(nombre) << ' ';
    OnDatum(Coord, datum).Graba_Str(text, " ", form);
    text << ' ' << time << DString().Dsprintf(" %lf ", WrittenAltitude(*this))
         << Encoded(GetSubString(Description)) << "\r\n";
    if (!extended) return;
    if (!HasPlainStyle(*this)) {
        AppendStyle(*this, text << "w ");
        // The 0 keeps the place of a column that TakeStyle skips, so the heading and the speed
        // after it are found.
        text << ',' << WithoutCommas(GetURL()) << ',' << Radio.AsFloat() << ",0,"
             << (Modo.Rumbo == Modo.kNoHeading ? -1 : int(Modo.Rumbo * Modo.kDegreesPerHeading)) << ','
             << int(Modo.Velocidad * Modo.kKmhPerSpeed) << ',' << int(Modo.FondoSimbolo) << "\r\n";
    }
    if (Fuente)
        text << DString().Dsprintf("t \"%s\",%d,%d,%d,%d, %d\r\n", Fuente->GetName().c_str(),
                                   Fuente->lfHeight, Fuente->lfItalic, Fuente->lfUnderline,
                                   Fuente->lfPitchAndFamily, Fuente->lfWeight);
}

bool HasUsualLook(const TBaliza& w) {
    // A new waypoint serves as the measure, so colours and flags are compared with whatever it
    // starts with. A zoom of 0 or less counts as usual.
    const TBaliza plain;
    return w.NivZoom.AsFloat() <= 0 && w.Modo.PosTexto == TextDefault && w.ColorFondo == plain.ColorFondo &&
           w.ColorTexto == plain.ColorTexto && w.Modo.FondoTransp == plain.Modo.FondoTransp &&
           w.Modo.FondoSimbolo == plain.Modo.FondoSimbolo &&
           (w.Modo.Mostrar & ShowAll) == (plain.Modo.Mostrar & ShowAll);
}

bool HasWarning(const TBaliza& w) {
    return w.Radio.AsFloat() > 0 || w.Modo.Rumbo != w.Modo.kNoHeading || w.Modo.Velocidad;
}

DString StyleLines(const TBaliza& waypoint, const TStringNomFitx& file) {
    const char* const symbol = waypoint.GetSubString(TBaliza::Symbol);
    TStringNomFitx elsewhere = GarminIcons.PlainName(symbol);  // as another computer finds it
    const bool isPicture = elsewhere.Path_Absoluto();
    // A picture in the folder of `file` becomes "./tree.bmp", which still holds when the folder is
    // moved; ReadStyleLines puts the folder back.
    if (isPicture && elsewhere.Quita_Path_ifposible(file)) elsewhere = DString(kBeside) << elsewhere;
    if (HasUsualLook(waypoint) && !HasWarning(waypoint) && !waypoint.Fuente)
        return isPicture ? DString("w ") << WithoutCommas(elsewhere) << "\r\n" : DString();
    DString text;
    // Form and datum don't matter here: they affect the "W" line, which is cut off below at the
    // first line end.
    waypoint.Grava_Linea_WPT(text, PROY_UTM, -1, true);
    if (elsewhere.View() != symbol) text.Sustituye(WithoutCommas(symbol), WithoutCommas(elsewhere));
    return text.SubString(text.strchr('\n') + 1);
}

void ReadStyleLines(TBaliza& waypoint, const DString& lines) {
    // Symbol and link are kept aside because a "w" line overwrites both. The link is put back as
    // it was; the symbol gives way only if it was empty and the line names a picture with a full
    // path.
    DString symbol = waypoint.GetSubString(TBaliza::Symbol);
    const DString link = waypoint.GetURL();
    DString text = lines;
    const TPalabrasStr each(text, "\r\n");
    for (int i = 0; i < each.Numero; i++)
        if (*each[i] != 'a') waypoint.Lee_Linea_WPT_Ext(each[i]);
    TStringNomFitx picture = waypoint.GetSubString(TBaliza::Symbol);
    const bool beside = picture.View().starts_with(kBeside);
    // Without a file to belong to, "./tree.bmp" stays relative and fails the test for a full path,
    // so it isn't taken.
    if (const TElementoGPS* file = waypoint.GetPersistentElem(); beside && file)
        picture = DString(file->nombre.Obten_Carpeta()) << picture.SubString(int(std::strlen(kBeside)));
    if (!symbol.strlen() && picture.Path_Absoluto()) symbol = picture;
    waypoint.SetSubString(TBaliza::Symbol, symbol);
    waypoint.SetURL(link);
}

void TBaliza::Grava_Linea_WPT(TFicheroZKV& file, EProyeccion form, int datum, bool extended) const {
    DString text;
    Grava_Linea_WPT(text, form, datum, extended);
    // Written by its length and not as a format, since coded text holds percent signs such as
    // those of %5F.
    file.PonTokenBin(text.c_str(), text.strlen());
    if (extended && Contenedor) Contenedor->Guarda_WPT(file);
}

void TBaliza::Grava_Linea_m(TFicheroZKV& file, EProyeccion form, int datum) const {
    DString text = "m,";
    // The name isn't padded here, as commas part the columns; those inside the name and
    // description must therefore be coded.
    text << Encoded(nombre) << ',' << Encoded(GetSubString(Description)) << ',';
    OnDatum(Coord, datum).Graba_Str(text, ",", form);
    AppendStyle(*this, text << ',' << WrittenAltitude(*this) << ',');
    file.fprintf("%s\r\n", text.c_str());
}

// ---- Reading lines

bool TBaliza::Lee_Linea_WPT(const char* line, int datum, DString& error, EProyeccion form) {
    enum { NameWord = 1, PositionWords, Date = 5, Time, Altitude, Rest, Words };
    DString text = line;
    // The limit of nine words leaves the description whole in the last one, blanks included. The
    // position takes words 2 to 4.
    const TPalabrasStr words(text, " \t", Words);
    // Exactly seven words mean the old form: the name is word 2 and the position words 3 to 5, and
    // neither time nor altitude is taken.
    const int shift = words.Numero == Altitude;  // an old form, with one more word before the name
    if (words.Numero < Altitude) return Fail(error, kBadLine);
    TPuntoCoord position;
    // Read into a local, so a bad position leaves the waypoint's own untouched.
    if (!position.Lee_Str(words, PositionWords + shift, form) || !position.Rellenado()) return false;
    ToInternalDatum(position, datum);
    Coord = position;
    Coord.alt = shift ? kNoAltitude : Finite(Datof(words[Altitude]), kNoAltitude);
    nombre = NameOfWord(words[NameWord + shift]);
    // Date and time must both be readable, or the time stays as it was. A moment before 1970 gives
    // negative seconds and becomes 0, which the writer treats as no time.
    if (TTemps time; !shift && time.Lee_Fecha_mmm_aa(words[Date]) && time.Lee_Hora(words[Time]))
        Temps = std::max(time.Segs1970(), 0.0);
    if (*words[Rest]) SetSubString(Description, Decoded(Trimmed(words[Rest])));
    return true;
}

void TBaliza::Lee_Linea_WPT_Ext(const char* line) {
    if (!*line) return;
    DString data = line + 1;
    const TPalabrasStr values(data, ",", kMostValues, true);
    *line == 't' ? TakeFont(*this, values) : TakeStyle(*this, values, 0);
}

bool TBaliza::Lee_Linea_m(const char* line, int datum, DString& error, EProyeccion form) {
    // Fourteen words: the letter, name, description, three for the position, the altitude and the
    // seven values of AppendStyle. The style may be cut short, but the altitude must be there.
    enum { NameWord = 1, DescriptionWord, PositionWords, Altitude = 6, Style, Words = 14 };
    DString text = line;
    const TPalabrasStr words(text, ",", Words, true);
    if (words.Numero < Style) return Fail(error, kBadLine);
    if (!Coord.Lee_Str(words, PositionWords, form) || !Coord.Rellenado()) return false;
    ToInternalDatum(Coord, datum);
    Coord.alt = Finite(Datof(words[Altitude]), kNoAltitude);
    SetAllSubStrings(std::strcmp(words[NameWord], "VOID") ? Decoded(words[NameWord]) : DString(),
                     Decoded(words[DescriptionWord]), nullptr);
    TakeStyle(*this, words, Style);
    return true;
}

bool TBaliza::Lee_Linea_Contenedor(const DString& line) {
    const bool had = bool(Contenedor), taken = CreateContenedor()->Lee_Linea_WPT_TRK_IGC(line);
    // No empty container is left behind by a refused line; the writers take a non-null one as
    // something to save.
    if (!taken && !had) DeleteContenedor();
    return taken;
}

bool TBaliza::ReadExtension(TFicheroZKV& file, DString& error) {
    DString symbol;
    if (!CreateContenedor()->Lee_Extension_Fitx(file, error, symbol)) return false;
    // The symbol from the extension fills a gap and doesn't replace one given by an earlier "w"
    // line.
    if (symbol.strlen() && !*GetSubString(Symbol)) SetSubString(Symbol, symbol);
    return true;
}

bool TBaliza::Lee_Linea_WPT_W_w(const DString& text, TFicheroZKV& file, int datum, DString& error,
                                EProyeccion form) {
    const TPalabrasStr lines(text, "\r\n");
    bool accepted = false;
    for (int i = 0; i < lines.Numero; i++) {
        const char* line = lines[i];
        // The answer comes from the "W" line alone; style and attachment lines can't make the text
        // count as a waypoint.
        if (*line == 'W') accepted = Lee_Linea_WPT(line, datum, error, form);
        if (*line == 'w' || *line == 't') Lee_Linea_WPT_Ext(line);
        if (*line == 'a') Lee_Linea_Contenedor(line);
        // An extension starts in `text` but goes on in the file, so reading it moves the file
        // forward. "ee" doesn't start one.
        if (*line == 'e' && line[1] != 'e' && !ReadExtension(file, error)) return false;
    }
    return accepted;
}

bool TBaliza::Lee_OZI(const DString& line, int datum, DString& error) {
    enum {
        NameWord = 1,
        Lat,
        Lon,
        SymbolWord = 5,
        Display = 7,
        Ink,
        Paper,
        DescriptionWord,
        Pointer,
        Radius = 13,
        Feet,
        FontSize,
        FontStyle,
        Attachments = 21
    };
    constexpr int kNoFeet = -777, kUsualFontSize = 6;
    constexpr EPosicionTextoBaliza kPositions[] = {TextBelow, TextAbove, TextLeft, TextRight};
    VectorS<DString> words;
    line.Separa_En_Palabras(",", words, -1, true);
    for (DString& word : words) word.Saca_Espacios_AntesDespues();
    // Lines may end early, so a column is looked up only after its existence is checked.
    const auto has = [&](int i) { return words.Existe(i) && words[i].strlen(); };
    if (has(Lat) && has(Lon)) Coord.SetDegrees(words[Lon].atof(), words[Lat].atof());
    if (!Coord.Rellenado()) return Fail(error, "Error in OziExplorer waypoint format");
    ToInternalDatum(Coord, datum);
    // -777 feet means that the altitude isn't known; 1000 feet become 304.8 metres.
    Coord.alt = has(Feet) && words[Feet].atof() != kNoFeet
                    ? Finite(words[Feet].atof() * kMetresPerFoot, kNoAltitude)
                    : kNoAltitude;
    SetAllSubStrings(words[NameWord], has(DescriptionWord) ? words[DescriptionWord].c_str() : "",
                     words.Existe(SymbolWord) ? GarminIcons.Busca_StrIconOZI(words[SymbolWord].atoi()) : "");
    // Set before the display code is read, which may change it.
    Modo.FondoTransp = false;
    if (has(Display)) Modo.Lee_Codigo_OZI(words[Display].atoi());
    if (has(Ink)) SetTextColour(uint32_t(words[Ink].atoi()));
    if (has(Paper)) SetBackgroundColour(uint32_t(words[Paper].atoi()));
    // As size_t a negative number becomes huge, so one comparison guards both ends of the table.
    if (has(Pointer) && size_t(words[Pointer].atoi()) < std::size(kPositions))
        Modo.PosTexto = kPositions[words[Pointer].atoi()];
    if (has(Radius)) Radio.Set(float(words[Radius].atof()));
    const int written = has(FontSize) ? words[FontSize].atoi() : 0,
              fontSize = written > 0 ? written : kUsualFontSize;
    // Size 6 without a style is the usual font and makes none of its own. Size 8 with style 1
    // gives height 16 and weight 33; sizes above 100 count as 100.
    if (has(FontSize) && has(FontStyle) && (fontSize != kUsualFontSize || words[FontStyle].atoi())) {
        Fuente = std::make_unique<TFontIG>(Config->Balizas.Fuente.f());
        Fuente->lfHeight = 2 * std::min(fontSize, 100);
        Fuente->lfWeight = words[FontStyle].atoi() ? kBoldWeight : 0;
    }
    // Here the constant is a number of words, not an index: the line must have at least 21. A
    // container that takes nothing from them is removed.
    if (words.Numero() >= Attachments && !CreateContenedor()->Lee_Linea_WPT_Ozi(words)) DeleteContenedor();
    return true;
}

// ---- Streams

bool TBaliza::GravaStream(TFicheroStreamElementoGPS& s) {
    if (s.formato == StreamBinary) return WriteRecord(*this, s);
    // Text streams use latitude and longitude on WGS84 whatever the settings, and LeeStream
    // expects just that. The comma makes a result of a call that has none.
    if (s.formato == StreamText) return Grava_Linea_WPT(*s.fichero, PROY_LatLon, kWgs84, true), true;
    if (s.formato != StreamGpx) return false;
    TItemXML gpx("gpx");
    DString note;
    Anyade_Items_GPX_Varno(gpx);
    return Guarda_GPX(gpx, "wpt", note) && TGestorXML().Guarda(*s.fichero, gpx, s.error);
}

bool TBaliza::LeeStream(TFicheroStreamElementoGPS& s) {
    if (s.formato == StreamBinary) return ReadRecord(*this, s);
    bool found = false;
    // Text is read to the end of the stream, and one good "W" line is enough for success. The
    // answers are gathered with `|=` because a later "w" or "t" line by itself gives false.
    for (DString line; s.formato == StreamText && s.fichero->get_linea_CR(line);)
        found |= Lee_Linea_WPT_W_w(line, *s.fichero, kWgs84, s.error, PROY_LatLon);
    return found;
}
