/*
 * Keeps the one appointment that the user composes and turns it into message text and back. Reset
 * gives it its document, guests and time; the property sheet then reads and changes it field by
 * field, where each guest has a numbered slot. CodificaTx writes one text per receiver, and
 * Readable takes such a text apart again, so the two must agree on the keys and their order. Time
 * is kept in UTC and the position in the internal datum; both are converted where they are shown,
 * edited or sent.
 */
#include "online/friends/TManagerCita.h"

#include "elements/fields/FieldCatalogue.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/TPuntoGrados.h"
#include "online/friends/FriendFields.h"
#include "online/friends/TFriends.h"

namespace {

constexpr int kWgs84 = 0, kInternalDatum = -1;

// What stands before the parts of an appointment that is sent.
constexpr char kWhere[] = "\r\npos:", kWhen[] = "\r\ntime:", kComment[] = "\r\ntext:";

}  // namespace

// The static pointer may outlive its object, so each call checks it before use. If the object is
// gone, a new and empty one takes its place, and a reference kept from earlier no longer counts.
TManagerCita& TManagerCita::GetGlobalManagerCita() {
    static TElementoGPS_Singleton* known = nullptr;  // deleted with all of its kind
    if (!known || !Singletons_Verifica_Objeto(known)) known = new TManagerCita;
    return static_cast<TManagerCita&>(*known);
}

// Replaces guests and time but leaves place and comment. The 7200 are seconds: at 10:15 the
// appointment is set to 12:15. Without a document there are no friends to choose from.
void TManagerCita::Reset(TDatos_VarnoGPS& document, TFriend* invited) {
    constexpr double kAhead = 7200;
    document_ = &document;
    invited_.clear();
    if (invited) invited_.emplace_back(invited);
    time.Set_Ahora();
    time += TDifTemps(kAhead);
}

// Slots are indices into this filtered list, not into invited_, which may still hold entries that
// are skipped here. A null entry drops out too, as dynamic_cast gives null for it.
std::vector<TFriend*> TManagerCita::Invited() const {
    std::vector<TFriend*> friends;
    for (TElementoGPS* each : invited_)
        if (auto* person = dynamic_cast<TFriend*>(each); person && person->GetFriends())
            friends.push_back(person);
    return friends;
}

// Works on a copy of the position, because the conversion changes it in place. Nothing is appended
// before the checks have passed, so a refusal leaves the text as it was.
bool TManagerCita::CodificaTx(DString& text, const TFriend& receiver) const {
    TPuntoCoord sent = place.position;
    TPuntoGrados degrees;
    if (Invited().empty() || !sent.Rellenado()) return false;
    sent.Convierte_Datum(kInternalDatum, kWgs84);
    if (!sent.A_Grados(degrees)) return false;
    DString where, when;
    degrees.A_Str_IGC(where);
    time.A_str_GPX(when);
    text << "to:" << receiver.id << kWhere << where << kWhen << when << kComment << comment;
    return true;
}

DString TManagerCita::Readable(const DString& text) {
    // npos is the largest size_t, so a missing key fails one of the comparisons or the last test.
    // In "to:17\r\npos:A\r\ntime:B\r\ntext:Hi" the keys stand at 5, 12 and 20, which is the order
    // required.
    const std::string_view whole = text.View();
    const size_t where = whole.find(kWhere), when = whole.find(kWhen), comment = whole.find(kComment);
    if (where > when || when > comment || comment == whole.npos) return {};
    // Gives what lies between a key and the next one: with the key at 5, six characters long, and
    // the next at 12, that is the one character at 11. A std::string, since the readers need a
    // terminated text.
    const auto between = [&](size_t from, std::string_view key, size_t to) {
        return std::string(whole.substr(from + key.size(), to - from - key.size()));
    };
    TPuntoGrados degrees;
    TTempsUTC time;
    DString error, place, shown;
    if (!degrees.Lee_IGC(between(where, kWhere, when).c_str(), error) ||
        !Lee_Temps_GPX(between(when, kWhen, comment).c_str(), time) || !time.Es_Valido())
        return {};
    TPuntoCoord position(degrees);
    position.Convierte_Datum(kWgs84, kInternalDatum);
    position.Coord_a_String(place);
    DString hour;
    // The text carries UTC; whoever reads it sees his own local time.
    const TTempsLocal local(time);
    local.A_str_dd_mm_aaaa(shown);
    local.A_str_Hora(hour, true, true, false, false);
    shown << " " << hour << "\n" << place;
    if (const std::string said = between(comment, kComment, whole.size()); !said.empty())
        shown << "\n" << said.c_str();
    return shown;
}

// ---- As a property sheet

TEnumCampo TManagerCita::GetCampoFriendN(int n) {
    // The first slot is registered as "CFriendsCita::Who0" and labelled with 1. SlotOf relies on
    // getting the same field again for the same name.
    const DString label = DString().Dsprintf(PtrIdiomaDef->TrackServer[106], n + 1);  // "Who? (%d)"
    return RegistraCampo(DString("CFriendsCita::Who") << n, label, MAG_Counter, -1, -1, 1);
}

// Runs up to and including the number of guests: with two invited, slots 0 and 1 are theirs and 2
// is the free row behind them.
int TManagerCita::SlotOf(TEnumCampo field) const {
    for (int n = 0; n <= int(Invited().size()); n++)
        if (field == GetCampoFriendN(n)) return n;
    return -1;
}

void TManagerCita::Obten_Campos_Props(TCampos& fields) {
    AddFriendFields(fields, {FF_Place});
    const int invited = int(Invited().size());
    // One free row follows the guests while the document has more friends than are invited: of
    // three friends with two invited there are three rows, and with all three invited still three.
    const bool moreToInvite = document_ && TFriends::Of(*document_).Friends().Numero() > invited;
    for (int n = 0; n < invited + moreToInvite; n++) fields.Anyade(GetCampoFriendN(n));
    AddFriendFields(fields, {FF_Comment, FF_Date, FF_Time});
}

bool TManagerCita::Valida(DString& error) {
    if (place.position.Rellenado()) return true;
    error = PtrIdiomaDef->Menu[40022];  // "An appointment needs a place. ..."
    return false;
}

// Neither the free row nor the last remaining guest can be deleted.
bool TManagerCita::PropiedadDeleteable(TEnumCampo field) {
    const int slot = SlotOf(field), invited = int(Invited().size());
    return slot >= 0 && slot < invited && invited > 1;
}

bool TManagerCita::Get_Lista_Campo(IDCcoord*, TEnumCampo field, VectorP<TValCampo>& choices) {
    const int slot = SlotOf(field);
    if (slot < 0 || !document_) return false;
    std::vector<TFriend*> others = Invited();
    // The guest of this very slot stays among the choices; those of the other slots are left out,
    // so that nobody is invited twice.
    if (slot < int(others.size())) others.erase(others.begin() + slot);
    int i = 0;
    for (TFriend& person : TFriends::Of(*document_).Friends()) {
        if (std::ranges::find(others, &person) == others.end()) {
            auto* const choice = new TValCampo(i, person.GetName(), nullptr);
            choice->objeto = &person;
            choices.Anyade(choice);
        }
        // Counts the skipped friends as well, because Modifica_Campo_Global2 uses the number as an
        // index into the whole list. With A in another slot, B and C are offered as 1 and 2.
        i++;
    }
    return true;
}

bool TManagerCita::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo&) {
    value.valor = 0;
    value.texto = "";
    const std::vector<TFriend*> invited = Invited();
    if (const int slot = SlotOf(field); slot >= 0) {
        // The free row is a valid field with an empty value.
        if (slot == int(invited.size())) return true;
        value.texto = invited[size_t(slot)]->GetName();
        value.objeto = invited[size_t(slot)];
        return true;
    }
    const TTempsLocal local(time);
    switch (FriendFieldOf(field)) {
        case FF_Place:
            place.A_StrTot(value.texto);
            value.objeto = &place;
            return true;
        case FF_Comment:
            value.texto = comment;
            return true;
        case FF_Date:
            local.A_str_dd_mm_aaaa(value.texto);
            value.valor = local.Segs1970();
            return true;
        case FF_Time:
            local.A_str_Hora(value.texto, true, true, true, false);
            value.valor = local.Segs1970();
            return true;
        default:
            return false;
    }
}

bool TManagerCita::Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString&) {
    if (const int slot = SlotOf(field); slot >= 0) {
        std::vector<TFriend*> invited = Invited();
        // An empty text takes the guest out, and those behind him move up one slot.
        if (!value.texto.strlen()) {
            if (slot < int(invited.size())) invited.erase(invited.begin() + slot);
        } else {
            auto& friends = TFriends::Of(*document_).Friends();
            const int chosen = value.AsInteger();
            if (!friends.Existe(chosen)) return true;
            // Choosing in the free row makes the list one longer; the null pointer that this adds
            // is replaced in the next line.
            invited.resize(std::max(invited.size(), size_t(slot) + 1));
            invited[size_t(slot)] = &friends[chosen];
        }
        invited_.assign(invited.begin(), invited.end());
        return true;
    }
    // The sheet hands back local seconds, as it was given them. A date is set into the present
    // local time, while a time replaces it whole, date included; the result then goes back to UTC.
    const TTempsLocal given{TTemps(value.valor)};
    TTempsLocal local(time);
    switch (FriendFieldOf(field)) {
        case FF_Comment:
            comment = value.texto;
            return true;
        case FF_Date:
            local.Set_Fecha(given);
            break;
        case FF_Time:
            local = given;
            break;
        default:
            return false;
    }
    Pasa_a_UTC(local, time);
    return true;
}
