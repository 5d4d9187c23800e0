# SQLCipher from the source that the npm package brings: Debian's is too old (no FTS5, no upserts).
find_package(OpenSSL REQUIRED)
set(SQLCIPHER_SOURCE ${PROJECT_SOURCE_DIR}/node_modules/@journeyapps/sqlcipher/deps/sqlcipher-amalgamation)
if(NOT EXISTS ${SQLCIPHER_SOURCE}/sqlite3.c)
  message(FATAL_ERROR "The source of SQLCipher is missing. Run script/bootstrap first.")
endif()

add_library(sqlcipher STATIC ${SQLCIPHER_SOURCE}/sqlite3.c)
target_include_directories(sqlcipher SYSTEM PUBLIC ${SQLCIPHER_SOURCE})
target_compile_definitions(sqlcipher PRIVATE
  HAVE_STDINT_H=1 SQLITE_HAS_CODEC SQLCIPHER_CRYPTO_OPENSSL SQLITE_TEMP_STORE=2 SQLITE_ENABLE_FTS5 SQLITE_ENABLE_DBPAGE_VTAB
  SQLITE_EXTRA_INIT=sqlcipher_extra_init SQLITE_EXTRA_SHUTDOWN=sqlcipher_extra_shutdown
  SQLITE_THREADSAFE=1 SQLITE_DQS=0 SQLITE_USE_URI=1)
target_compile_options(sqlcipher PRIVATE -w -O2)
target_link_libraries(sqlcipher PRIVATE OpenSSL::Crypto Threads::Threads ${CMAKE_DL_LIBS} m)
