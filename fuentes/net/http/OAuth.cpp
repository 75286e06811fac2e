/*
 * Completes a request address with the OAuth 1.0 parameters and, where asked, their HMAC-SHA1
 * signature, which libgcrypt computes. CompleteRequest writes the parameters, passes a copy of the
 * result through CodecBaseString and signs that text with SHA1::ToString. The signature goes on
 * last, as it covers what stands before it.
 */
#include "net/http/OAuth.h"

#include <gcrypt.h>

#include <ctime>

namespace {

constexpr int kNonceLength = 16, kDigestBytes = 20;

void AppendBase64(std::span<const unsigned char> bytes, DString& out) {
    constexpr char kDigits[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
    for (size_t i = 0; i < bytes.size(); i += 3) {
        const size_t count = std::min<size_t>(3, bytes.size() - i);
        unsigned group = 0;
        for (size_t k = 0; k < 3; k++) group = group << 8 | (k < count ? bytes[i + k] : 0);
        // Missing bytes count as zeros in the group and show as "=". The single byte 0x4D gives
        // the digits 19 and 16 and two fill characters: "TQ==".
        for (size_t k = 0; k < 4; k++) out << (k <= count ? kDigits[group >> (18 - 6 * k) & 63] : '=');
    }
}

DString Encoded(DString text) {
    text.Codifica_String_url(false, false);
    return text;
}

}  // namespace

void OAuth::SetToken(const char* token, const char* tokenSecret) {
    token_ = token;
    tokenSecret_ = tokenSecret;
}

DString& OAuth::SetToken(DString& text) const { return text << "oauth_token=" << Encoded(token_); }

void OAuth::CompleteRequest(DString& address, const char* method, bool sign) const {
    sign |= tokenSecret_.strlen() > 0;
    DString nonce;
    nonce.RandomText(kNonceLength);
    address.URLEncode();
    // The parameters follow one another in alphabetical order, which the signature demands;
    // CodecBaseString doesn't sort them.
    address << "oauth_consumer_key=" << Encoded(key_) << "&oauth_nonce=" << nonce;
    if (sign) address << "&oauth_signature_method=HMAC-SHA1";
    address << "&oauth_timestamp=" << static_cast<long long>(std::time(nullptr));
    if (token_.strlen() && tokenSecret_.strlen()) SetToken(address << "&");
    address << "&oauth_version=1.0";
    if (!sign) return;

    DString base = method, key = secret_, signature;
    CodecBaseString(base << "?" << address);
    // The "&" between the two secrets stays even when the token's is empty.
    SHA1::ToString(key << "&" << tokenSecret_, base, base.strlen(), signature);
    signature.Codifica_String_url(true, true);
    address << "&oauth_signature=" << signature;
}

void OAuth::CodecBaseString(DString& text) {
    DString base;
    for (const char c : text.View()) c == '?' ? base << '&' : base << Encoded(DString(&c, 1));
    text = base;
}

void SHA1::ToString(const DString& key, const char* data, int size, DString& out) {
    // libgcrypt wants this call before any other; the static makes it once.
    [[maybe_unused]] static const char* started = gcry_check_version(nullptr);
    // With the HMAC flag the first buffer is the key and the second the data.
    std::array<gcry_buffer_t, 2> keyAndData{};
    keyAndData[0].data = const_cast<char*>(key.c_str());
    keyAndData[0].len = size_t(key.strlen());
    keyAndData[1].data = const_cast<char*>(data);
    keyAndData[1].len = size_t(size);
    std::array<unsigned char, kDigestBytes> digest{};
    gcry_md_hash_buffers(GCRY_MD_SHA1, GCRY_MD_FLAG_HMAC, digest.data(), keyAndData.data(),
                         keyAndData.size());
    AppendBase64(digest, out);
}
