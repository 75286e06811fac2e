#include "files/codecs/MD5.h"

#include <sys/types.h>

#include <md5.h>

#include <cstdint>
#include <cstring>

void MD5_String(const void* data, int n, char digest[17]) {
    uint8_t bytes[MD5_DIGEST_LENGTH];
    MD5_CTX state;
    MD5Init(&state);
    MD5Update(&state, static_cast<const uint8_t*>(data),
              n < 0 ? std::strlen(static_cast<const char*>(data)) : n);
    MD5Final(bytes, &state);
    std::memcpy(digest, bytes, sizeof bytes);
    digest[16] = 0;
}
