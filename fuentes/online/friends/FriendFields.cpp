#include "online/friends/FriendFields.h"

#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"

namespace {

constexpr int kMasterBit = 0x8000;

struct Row {
    const char *key, *label;
    TEnumTipoMagnitudes magnitude = MAG_Nula;
    int noticeBit = 0;
};

// In the order of FriendField.
constexpr Row kRows[] = {
    {"CFriend::Phone", "{H791}"},
    {"CFriend::Name", "{Q110}"},
    {"CFriend::Descr", "{L5}"},
    {"CFriend::icon", "{I24}", MAG_Imagen},
    {"CFriend::Facebook", "{Q111}", MAG_Texto},
    {"CFriend::mid", "{H794}", MAG_Escalar},
    {"CFriend::MyPos", "{H792}"},
    {"CFriend::HisPos", "{H793}"},
    {"CFriend::MyPosTEnd", "{Q118}", MAG_Hora},
    {"CFriend::SinPaq_Pos", "{Q120}", MAG_Dif_Tiempo},
    {"CFriend::SinPaq_Conn", "{Q121}", MAG_Dif_Tiempo},
    {"CFriends::Timing", "{H786}", MAG_Contador},
    {"CFriends::ActvSt", "{H787}", MAG_Booleano},
    {"CFriends::Host", "{Q112}"},
    {"CFriends::PushToken", "Token Push", MAG_Texto_Cifrado},
    {"CFriends::intTel", "{Q113}"},
    {"CFriends::IconSize", "{Q114}", MAG_Contador},
    {"CFriends::Status", "{Q115}"},
    {"CFriends::Ok", "{Q119}", MAG_Booleano},
    {"CFriends::NumMsg", "{Q116}", MAG_Contador},
    {"CFriend::NumShFiles", "{Q117}", MAG_Contador},
    {"CFriends::NotifConnect", "{Q100}", MAG_Booleano, 1},
    {"CFriends::NotifMoving", "{Q101}", MAG_Booleano, 2},
    {"CFriends::NotifMessage", "{Q102}", MAG_Booleano, 4},
    {"CFriends::NotifProxim", "{Q103}", MAG_Booleano, 8},
    {"CFriends::NotifState", "{Q104}", MAG_Booleano, 16},
    {"CFriends::NotifMain", "{H862}", MAG_Nula, kMasterBit},
    {"CFriends::NotifAll", "{H862}", MAG_Booleano, kMasterBit},
    {"CFriendsCita::Where", "{Q105}", MAG_Direccion},
    {"CFriendsCita::Comment", "{Q107}"},
    {"CFriendsCita::WhenF", "{Q108}", MAG_Fecha},
    {"CFriendsCita::WhenH", "{Q109}", MAG_Tiempo},
};

}  // namespace

TEnumCampo CampoOf(FriendField field) {
    const Row& row = kRows[field];
    return RegistraCampo(row.key, row.label, row.magnitude, -1, -1, 1);
}

FriendField FriendFieldOf(TEnumCampo field) {
    const char* const key = field >= CAMPO_Registrado ? IDCampoRegistrado(field) : nullptr;
    for (int i = 0; key && i < int(std::size(kRows)); i++)
        if (!std::strcmp(kRows[i].key, key)) return FriendField(i);
    return FF_None;
}

void AddFriendFields(TCampos& fields, std::initializer_list<FriendField> added) {
    for (const FriendField field : added) fields.Anyade(CampoOf(field));
}

int NoticeBit(FriendField field) { return field == FF_None ? 0 : kRows[field].noticeBit; }

double NoticeValue(int mask, FriendField field) {
    return mask & NoticeBit(field) && mask & kMasterBit ? 1 : 0;
}

int WithNotice(int mask, FriendField field, bool on) {
    return on ? mask | NoticeBit(field) : mask & ~NoticeBit(field);
}

bool IsNoticeEditable(int mask, FriendField field) {
    return NoticeBit(field) == kMasterBit || (NoticeBit(field) && mask & kMasterBit);
}
