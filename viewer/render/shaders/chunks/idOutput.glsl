// Last in main. Blending must not mix ids, hence the alpha of 1.
#if defined(MRT_ID_BUFFER)
  OUT_ID = vec4(dbId.rgb, 1.0);
#elif defined(ID_COLOR)
  OUT_COLOR = dbId;
#endif
